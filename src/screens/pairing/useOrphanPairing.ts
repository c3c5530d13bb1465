import { useEffect, useRef, useState } from 'react';

import { errorText } from '../../lib/errorText';
import { getLogger } from '../../services/logging/getLogger';
import { performFactoryReset } from '../../stores/tv/tvResetService';
import { useTVStore } from '../../stores/tv/tvStore';
import {
  detectOrphanPairing,
  type OrphanPairingFacts,
  type OrphanReason,
  shouldAutoRecoverOrphan,
} from './orphanPairing';

const log = getLogger('pairing-viewmodel');

const EVALUATION_INTERVAL_MS = 10_000;

/** Why a paired screen still has no media; takes a screen without an id back to a new pairing. */
export function useOrphanPairing({
  authenticated,
  connected,
  tvId,
  rawMediaCount,
}: Omit<OrphanPairingFacts, 'msWithoutMedia'>): OrphanReason | null {
  const [reason, setReason] = useState<OrphanReason | null>(null);
  const withoutMediaSince = useRef<number | null>(null);
  const hasRecovered = useRef(false);

  useEffect(() => {
    if (!authenticated || rawMediaCount > 0) {
      withoutMediaSince.current = null;
      return;
    }
    // Not by the date: a television's can jump by years when it first reaches the network.
    const since = (withoutMediaSince.current ??= performance.now());

    const recover = async () => {
      hasRecovered.current = true;
      log.warn('Pareamento ÓRFÃO (tvId vazio) detectado — auto-recuperando (reset → pareamento)');
      try {
        await performFactoryReset(useTVStore.setState, useTVStore.getState, {
          reason: 'orphan_missing_tv_id',
        });
      } catch (error) {
        log.error('Falha na auto-recuperação de pareamento órfão', { error: errorText(error) });
        hasRecovered.current = false;
      }
    };
    const evaluate = () => {
      const facts = {
        authenticated,
        connected,
        tvId,
        rawMediaCount,
        msWithoutMedia: performance.now() - since,
      };
      setReason(detectOrphanPairing(facts));
      if (shouldAutoRecoverOrphan(facts) && !hasRecovered.current) void recover();
    };

    evaluate();
    const timer = setInterval(evaluate, EVALUATION_INTERVAL_MS);
    return () => {
      clearInterval(timer);
      setReason(null);
    };
  }, [authenticated, connected, tvId, rawMediaCount]);

  return reason;
}
