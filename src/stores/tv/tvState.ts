import { TV_STATES, type TvState } from '../../constants/events';
import type { TVStoreState } from './state';

/** What the screen is to its server and to the log. It follows from everything else, so nobody sets it. */
export function tvStateOf(state: Omit<TVStoreState, 'tvState'>): TvState {
  if (state.authenticated) return state.medias.length > 0 ? TV_STATES.PLAYING : TV_STATES.PAIRED;
  if (state.removalInProgress || state.pairingCode) return TV_STATES.WAITING_PAIRING;
  if (state.error || state.codeGenerationError) return TV_STATES.ERROR;
  return state._webSocketService ? TV_STATES.CONNECTING : TV_STATES.INITIALIZING;
}
