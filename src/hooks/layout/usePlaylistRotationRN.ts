import { useLayoutEffect, useState } from 'react';

import { uptimeMs } from '../../lib/Stopwatch';
import { resolvePlaylistIndex } from '../../services/layout/editorLayoutEngine';

const SHORTEST_TURN_MS = 1000;

/** The place of the item whose turn it is. Begins anew with the first one when anything about the rotation changes. */
export function usePlaylistRotationRN(count: number, intervalMs: number, enabled: boolean): number {
  const [index, setIndex] = useState(0);
  const isRotating = enabled && count > 1;
  const turnMs = Math.max(SHORTEST_TURN_MS, intervalMs);

  useLayoutEffect(() => {
    if (!isRotating) return undefined;
    const startedAt = uptimeMs();
    let timer: ReturnType<typeof setTimeout>;
    const waitForNextTurn = () => {
      timer = setTimeout(
        () => {
          setIndex(resolvePlaylistIndex(count, turnMs, uptimeMs() - startedAt));
          waitForNextTurn();
        },
        // From the start on, so that blocks that began together stay together.
        turnMs - ((uptimeMs() - startedAt) % turnMs),
      );
    };
    waitForNextTurn();
    return () => {
      clearTimeout(timer);
      setIndex(0);
    };
  }, [isRotating, count, turnMs]);

  return count > 0 ? index % count : 0;
}
