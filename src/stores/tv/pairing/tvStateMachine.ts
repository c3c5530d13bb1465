import { TV_STATES, type TvState } from '../../../constants/events';
import { getLogger } from '../../../services/logging/getLogger';
import type { TVStoreApi, TVStorePatch } from '../state';

const log = getLogger('tv-state-machine');

const { INITIALIZING, CONNECTING, WAITING_PAIRING, PAIRED, PLAYING, ERROR } = TV_STATES;

export const TV_TRANSITIONS: ReadonlyMap<string, readonly string[]> = new Map<TvState, TvState[]>([
  [INITIALIZING, [CONNECTING, WAITING_PAIRING, PAIRED, PLAYING, ERROR]],
  [CONNECTING, [CONNECTING, WAITING_PAIRING, PAIRED, PLAYING, ERROR]],
  [WAITING_PAIRING, [WAITING_PAIRING, CONNECTING, PAIRED, PLAYING, ERROR]],
  [PAIRED, [PAIRED, PLAYING, CONNECTING, WAITING_PAIRING, ERROR]],
  [PLAYING, [PLAYING, PAIRED, CONNECTING, WAITING_PAIRING, ERROR]],
  [ERROR, [ERROR, CONNECTING, INITIALIZING, WAITING_PAIRING, PAIRED]],
]);

export type TransitionClass = 'noop' | 'illegal' | 'despareamento' | 'recovery' | 'normal';

export function isValidTransition(from: string, to: string): boolean {
  return TV_TRANSITIONS.get(from)?.includes(to) ?? false;
}

export function classifyTransition(from: string, to: string): TransitionClass {
  const isOperational = (state: string) => state === PAIRED || state === PLAYING;
  if (from === to) return 'noop';
  if (!isValidTransition(from, to)) return 'illegal';
  if (isOperational(from) && to === WAITING_PAIRING) return 'despareamento';
  if (from === WAITING_PAIRING && isOperational(to)) return 'recovery';
  if (from === ERROR && to === CONNECTING) return 'recovery';
  return 'normal';
}

/** Leaves a trace of a change that its caller is about to write. It never refuses one. */
export function recordTransition(
  from: string | null | undefined,
  to: string,
  reason: string,
  source: string,
): TransitionClass {
  const change = { from: from ?? INITIALIZING, to, reason, source };
  const kind = classifyTransition(change.from, to);
  if (kind === 'despareamento') {
    log.warn('tv-state-machine.despareamento_transition', {
      ...change,
      note: 'TV operacional (paired/playing) → waiting_pairing — auditoria de despareamento',
    });
  } else if (kind === 'illegal') {
    log.error('tv-state-machine.illegal_transition', {
      ...change,
      note: 'Transição fora do grafo de estados — possível bug de orquestração',
    });
  } else if (kind === 'recovery') {
    log.info('tv-state-machine.recovery_transition', change);
  }
  return kind;
}

/**
 * Writes a change, and leaves the trace of what it makes of the screen.
 * @public For a change that isn't part of a greater one.
 */
export function transitionTo(
  store: TVStoreApi,
  patch: TVStorePatch,
  reason: string,
  source: string,
): TransitionClass {
  const { tvState: from } = store.getState();
  store.setState(patch);
  return recordTransition(from, store.getState().tvState, reason, source);
}
