import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../../services/logging/getLogger';
import type { TVStoreApi } from '../state';
import { renewLogin } from './renewLogin';

const log = getLogger('tv-store');

const WINDOW_MS = 60_000;
const THRESHOLD = 3;

/** What the screen does when the server's HTTP API refuses its token. One refusal may be the server's trouble. */
export function createUnauthorizedHandler(store: TVStoreApi): () => void {
  let count = 0;
  const window = new Stopwatch();

  return () => {
    if (!window.isWithin(WINDOW_MS)) {
      count = 0;
      window.start();
    }
    count += 1;
    if (count < THRESHOLD) {
      log.warn('httpService: 401/403 recebido — aguardando confirmação (grace)', { count });
      return;
    }
    const refusals = count;
    void renewLogin(store, {
      source: 'initializationActions.unauthorized',
      isRefused: true,
      reason: 'http_unauthorized_persistent',
      describe: ({ kind }) => ({ count: refusals, refreshOutcome: kind }),
    }).then((login) => {
      if (login !== 'kept') window.reset();
    });
  };
}
