/*
 * Keeps the time for the orphan rules, which have no clock of their own. While a screen is
 * authenticated without media, an effect measures the wait, puts the resulting reason into state
 * and starts a reset when the rules call for one. It checks at once and then every ten seconds, so
 * a limit can be noticed up to ten seconds late.
 */
import { useEffect, useRef, useState } from 'react';

import { uptimeMs } from '../../lib/Stopwatch';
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
  // A ref, since the start has to survive the effect's restarts and changing it need not draw
  // anything. Null means that no wait is running.
  const withoutMediaSince = useRef<number | null>(null);

  useEffect(() => {
    if (!authenticated || rawMediaCount > 0) {
      withoutMediaSince.current = null;
      return;
    }
    // Set only when empty: if the connection drops after 55 s, the effect restarts but the wait
    // goes on from 55 s. Uptime is used because a clock set in the meantime would distort the
    // difference.
    const since = (withoutMediaSince.current ??= uptimeMs());

    const evaluate = () => {
      const facts = {
        authenticated,
        connected,
        tvId,
        rawMediaCount,
        msWithoutMedia: uptimeMs() - since,
      };
      setReason(detectOrphanPairing(facts));
      if (!shouldAutoRecoverOrphan(facts)) return;
      log.warn('Pareamento ÓRFÃO (tvId vazio) detectado — auto-recuperando (reset → pareamento)');
      void performFactoryReset(useTVStore, { reason: 'orphan_missing_tv_id' });
    };

    evaluate();
    const timer = setInterval(evaluate, EVALUATION_INTERVAL_MS);
    // Also runs before each restart, so a reason found under the old facts isn't left standing
    // after media arrive or the login ends.
    return () => {
      clearInterval(timer);
      setReason(null);
    };
  }, [authenticated, connected, tvId, rawMediaCount]);

  return reason;
}
