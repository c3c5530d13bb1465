/*
 * Checks the orders of the home page and carries them out on the simulated service. OrderSchema
 * picks the shape by the field "order", and the type Order is derived from it, so carryOut's
 * switch works on values already checked. Some orders act on one screen and return what the
 * service answers; others act on all connections or on the service's conditions.
 */
import * as v from 'valibot';

import { MEDIA_TROUBLES, PAIRING_ROADS, REACHABILITIES } from '../../service/conditions';
import { PLAYLIST_CHANGES } from '../../service/media/playlists';
import type { StandIn } from '../../service/StandIn';

const Seconds = v.pipe(v.number(), v.integer(), v.minValue(1));
/**
 * Values have their JSON types here, not the texts of a plain form, since home.js parses them
 * before sending. The object is strict: an unknown name is refused instead of being assigned to
 * the conditions. For failWith, null, 200 and 503 pass, but 302 does not.
 */
const ConditionsSchema = v.strictObject({
  reachability: v.picklist(REACHABILITIES),
  delayMs: v.pipe(v.number(), v.minValue(0)),
  failWith: v.nullable(
    v.union([v.literal(200), v.pipe(v.number(), v.integer(), v.minValue(400), v.maxValue(599))]),
  ),
  throttleS: v.nullable(Seconds),
  mediaTrouble: v.picklist(MEDIA_TROUBLES),
  troubledFile: v.nullable(v.string()),
  radioTrouble: v.picklist(MEDIA_TROUBLES),
  pairingRoad: v.picklist(PAIRING_ROADS),
  refusesAccessTokens: v.boolean(),
  refusesRefreshTokens: v.boolean(),
  accessTokenS: Seconds,
  refreshTokenS: Seconds,
});

const tvId = v.string();
/** What the person at the dashboard page can have done. */
export const OrderSchema = v.variant('order', [
  v.object({ order: v.literal('pair'), code: v.string(), name: v.string() }),
  v.object({ order: v.literal('remove'), tvId }),
  v.object({ order: v.literal('playlist'), tvId, isEmpty: v.boolean() }),
  v.object({ order: v.literal('change'), tvId, id: v.string(), change: v.picklist(PLAYLIST_CHANGES) }),
  v.object({ order: v.literal('send'), tvId, message: v.looseObject({ type: v.string() }) }),
  v.object({
    order: v.literal('close'),
    code: v.picklist([1000, 1001, 1008, 4001, 4429]),
    reason: v.string(),
  }),
  v.object({ order: v.literal('drop') }),
  v.object({ order: v.literal('forget') }),
  v.object({ order: v.literal('flood') }),
  v.object({ order: v.literal('expire') }),
  v.object({ order: v.literal('conditions'), changes: v.partial(ConditionsSchema) }),
  v.object({ order: v.literal('recover') }),
]);

export type Order = v.InferOutput<typeof OrderSchema>;

/** False when it reached nobody. */
export function carryOut(standIn: StandIn, order: Order): boolean {
  // Counted before the switch, because closing or dropping the connections would leave none to
  // count. Orders to all connections return this as their answer.
  const isHeard = standIn.screens.all().some(({ tvId }) => standIn.connections(tvId).length > 0);
  switch (order.order) {
    case 'pair':
      return standIn.pair(order.code, order.name) !== null;
    case 'remove':
      return standIn.remove(order.tvId);
    case 'playlist':
      // The whole order is passed on as the options, of which isEmpty is the part that the page
      // chose.
      return standIn.sendPlaylist(order.tvId, order);
    case 'change':
      return standIn.changePlaylist(order.tvId, order.id, order.change);
    case 'send':
      return standIn.send(order.tvId, order.message);
    case 'close':
      standIn.close(order.code, order.reason);
      return isHeard;
    case 'drop':
      standIn.drop();
      return isHeard;
    case 'forget':
      standIn.forgetConnections();
      return isHeard;
    case 'flood':
      standIn.flood(1000, 10);
      return isHeard;
    case 'expire':
      standIn.screens.all().forEach((screen) => standIn.expireAccessToken(screen.tvId));
      // True even without a connected screen, since the tokens expire in the service and nobody
      // has to hear of it.
      return true;
    case 'conditions':
      // Changes the existing conditions object in place. The schema is partial, so changes such as
      // { delayMs: 500 } leave the other conditions as they were.
      Object.assign(standIn.conditions, order.changes);
      return true;
    case 'recover':
      standIn.recover();
      return true;
  }
}
