/*
 * Gathers the props of the pairing screen from the store and adds what the store doesn't hold: the
 * limit of reconnect attempts and the message for an orphan pairing. The selected state feeds the
 * orphan check first, and its reason becomes the message.
 */
import { useShallow } from 'zustand/react/shallow';

import { RECONNECT_CONFIG } from '../../constants/timingConstants';
import type { TVStore } from '../../stores/tv/state';
import { selectGenerateNewCode, selectRawMedias, useTVStore } from '../../stores/tv/tvStore';
import { orphanPairingMessage } from './orphanPairing';
import type { PairingScreenProps } from './PairingScreen';
import { useOrphanPairing } from './useOrphanPairing';

/** The pairing screen's view of the store. */
export function usePairingViewModel(): PairingScreenProps {
  // selectPairing builds a new object on each call. Comparing it field by field keeps updates
  // elsewhere in the store from drawing the screen again.
  const state = useTVStore(useShallow(selectPairing));
  const orphanMessage = orphanPairingMessage(useOrphanPairing(state));
  return { ...state, maxReconnectAttempts: RECONNECT_CONFIG.MAX_ATTEMPTS, orphanMessage };
}

/**
 * A removal counts as generating a code, so that the screen shows the progress indicator instead
 * of an old code. Null metadata becomes undefined, which the screen's log takes as none. The last
 * two fields serve the orphan check.
 */
function selectPairing(state: TVStore) {
  return {
    pairingCode: state.pairingCode,
    pairingCodeMetadata: state.pairingCodeMetadata ?? undefined,
    authenticated: state.authenticated,
    tvState: state.tvState,
    userId: state.userId,
    connected: state.connected,
    error: state.error,
    reconnectAttempts: state.reconnectAttempts,
    isReconnecting: state.connecting,
    isGeneratingCode: state.isGeneratingCode || state.removalInProgress,
    codeGenerationError: state.codeGenerationError,
    onRetryCodeGeneration: selectGenerateNewCode(state),
    isPostUnpair: state.removalInProgress,
    tvId: state.tvId,
    rawMediaCount: selectRawMedias(state).length,
  };
}
