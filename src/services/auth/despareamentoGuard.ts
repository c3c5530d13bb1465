/** The one policy that decides whether a screen may drop its login, and whether its TV id may go with it. */
import { getLogger } from '../logging/getLogger';
import { logCustomEvent } from '../observabilityLogger';

export interface UnpairRequest {
  reason: string;
  /** Who asks, for the log. */
  source: string;
  context?: Readonly<Record<string, unknown>>;
}

export interface UnpairDecision {
  /** The login may be dropped. */
  readonly permit: boolean;
  /** The TV id may be wiped as well. */
  readonly clearTvId: boolean;
  readonly note: string;
}

const FULL_UNPAIR: UnpairDecision = {
  permit: true,
  clearTvId: true,
  note: 'Full unpair: server-initiated or factory reset — wipe everything',
};

const AUTH_ONLY_UNPAIR: UnpairDecision = {
  permit: true,
  clearTvId: false,
  note: 'Auth-only unpair: tvId preserved so the same physical device can re-pair',
};

const DECISIONS: ReadonlyMap<string, UnpairDecision> = new Map([
  ['server_tv_unpaired', FULL_UNPAIR],
  ['server_tv_remove_request', FULL_UNPAIR],
  ['server_close_4001', FULL_UNPAIR],
  ['factory_reset', FULL_UNPAIR],
  ['access_and_refresh_expired', AUTH_ONLY_UNPAIR],
  ['token_expired_hard', AUTH_ONLY_UNPAIR],
  ['token_expired_far', AUTH_ONLY_UNPAIR],
  ['refresh_failed_persistent', AUTH_ONLY_UNPAIR],
  ['http_unauthorized_persistent', AUTH_ONLY_UNPAIR],
  ['pairing_code_invalid', AUTH_ONLY_UNPAIR],
]);

const UNPAIR_CLOSE_CODE = 4001;

/** A close with the same code whose reason isn't here, such as "tv_id_revocation_in_flight", may pass by itself. */
const DEFINITIVE_CLOSE_REASONS: ReadonlySet<string> = new Set([
  'tv_deleted_by_owner',
  'tv_unpaired',
  'tv_deleted_remotely',
  'tv_ownership_changed',
  'tv_id_cloned_device',
]);

const log = getLogger('despareamento-guard');

export function evaluateUnpair({ reason, source, context }: UnpairRequest): UnpairDecision {
  const decision = DECISIONS.get(reason) ?? {
    permit: false,
    clearTvId: false,
    note: `Unknown reason '${reason}' — denying unpair as a safety default`,
  };
  const { permit, clearTvId, note } = decision;
  log.warn('despareamentoGuard.decision', { reason, source, permit, clearTvId, note, ...context });
  logCustomEvent(
    'despareamento_decision',
    { reason, source, permit, clear_tv_id: clearTvId, ...context },
    clearTvId ? 'error' : 'warn',
  );
  return decision;
}

/** Whether a closed socket means that the server has removed the screen for good. */
export function isDefinitiveUnpairClose(code: number | undefined, reason: string | undefined): boolean {
  return code === UNPAIR_CLOSE_CODE && DEFINITIVE_CLOSE_REASONS.has((reason ?? '').trim());
}

export const despareamentoGuard = {
  evaluateUnpair,
  /** The guard keeps nothing between calls; the line tells that the shutdown passed here. */
  prepareForOTAReload(): void {
    log.debug('despareamentoGuard.prepare_for_ota.complete');
  },
};
