import { inTime } from '../../../../lib/inTime';
import type { GetTVStore } from '../../state';

const CODE_TIMEOUT_MS = 30_000;

/**
 * A new pairing code from the socket service, in bounded time: a request that never settled would leave the
 * screen with a spinner in place of a code for good. Null when the screen was paired meanwhile: whatever became of
 * the request, there is nothing to show.
 */
export async function requestPairingCode(
  get: GetTVStore,
  how: 'forceNewPairingCodeGeneration' | 'ensurePairingCodeGeneration' = 'forceNewPairingCodeGeneration',
): Promise<string | null> {
  const service = get()._webSocketService;
  if (!service) throw new Error('WebSocket service indisponível');
  try {
    const code = await inTime(service[how](), CODE_TIMEOUT_MS, null);
    if (code === null) throw new Error(`${how} timeout (30s)`);
    return get().authenticated ? null : code;
  } catch (error) {
    if (get().authenticated) return null;
    throw error;
  }
}
