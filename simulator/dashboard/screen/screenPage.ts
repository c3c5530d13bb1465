import { randomUUID } from 'node:crypto';

import * as v from 'valibot';

import type { StandIn } from '../../service/StandIn';
import { definePage, tellScreens } from '../Page';

const TURNS = { portrait: 0, landscape: 90, portrait_inverted: 180, landscape_inverted: 270 };

const StatusSchema = v.object({
  current_orientation: v.picklist(['portrait', 'landscape', 'portrait_inverted', 'landscape_inverted']),
  dimensions: v.object({ width: v.number(), height: v.number() }),
  is_locked: v.boolean(),
});
const ResultSchema = v.object({ output: v.string(), exitCode: v.number(), error: v.optional(v.string()) });
const TroubleSchema = v.object({ errorCode: v.string(), errorMessage: v.string() });

/** What the owner of a screen can do with it from afar. */
export const screenPage = definePage({
  title: 'Tela',

  describe: ({ service }) => ({
    orientation: describeOrientation(service),
    answer: describeAnswer(service),
    ...describePicture(service),
  }),

  orders: v.variant('order', [
    v.object({ order: v.literal('turn'), orientation: v.string() }),
    v.object({
      order: v.literal('lock'),
      type: v.picklist(['screen_lock_request', 'screen_unlock_request']),
    }),
    v.object({ order: v.literal('photograph') }),
    v.object({ order: v.literal('command'), command: v.string(), mode: v.string() }),
  ]),

  carryOut({ service }, order) {
    const tell = (type: string, data: object = {}) => tellScreens(service, { type, data });
    switch (order.order) {
      case 'turn':
        return tell('orientation_change_request', { orientation: order.orientation });
      case 'lock':
        return tell(order.type);
      case 'photograph':
        return tell('screenshot_request', { requestId: randomUUID() });
      case 'command': {
        const { command, mode } = order;
        // Without a maintenance window, a screen runs nothing.
        tell('tv_maintenance_mode', { enabled: true, reason: 'painel' });
        return tell('tv_op_request', { requestId: randomUUID(), command, mode });
      }
    }
  },
});

function describeOrientation({ reports }: StandIn): string | null {
  const status = v.safeParse(StatusSchema, reports.of('orientation_status').latest[0]?.body);
  if (!status.success) return null;
  const { current_orientation, dimensions, is_locked } = status.output;
  const turn = is_locked ? `girada ${TURNS[current_orientation]}°` : 'ninguém girou ainda';
  return `${dimensions.width} × ${dimensions.height}, ${turn}`;
}

function describeAnswer({ notebook }: StandIn): string | null {
  const note = notebook.notes.filter(({ message }) => message.type === 'tv_op_result').at(-1);
  const result = v.safeParse(ResultSchema, note?.message.data);
  if (!result.success) return null;
  const { output, exitCode, error } = result.output;
  return [output, error && `${error} (${exitCode})`].filter(Boolean).join('\n');
}

/** The newest picture, or why there is none that is newer. */
function describePicture({ screens, reports }: StandIn) {
  const [screen] = screens.all().sort((a, b) => (b.pictureTakenAt ?? 0) - (a.pictureTakenAt ?? 0));
  const takenAt = screen?.pictureTakenAt ?? 0;
  const report = reports
    .all()
    .flatMap(({ kind, latest }) => (kind.endsWith('/screenshot/report-error') ? latest : []))
    .find(({ at }) => at > takenAt);
  const trouble = v.safeParse(TroubleSchema, report?.body);
  return {
    picture: takenAt ? `/host/media.quenvaris.com/screenshots/${screen?.tvId}.jpg?${takenAt}` : null,
    trouble: trouble.success ? `${trouble.output.errorCode}: ${trouble.output.errorMessage}` : null,
  };
}
