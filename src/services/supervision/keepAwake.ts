import { guarded } from '../../lib/guarded';
import { device } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { subscribeAppLifecycle } from './appLifecycle';

const log = getLogger('keep-awake');

const TAG = 'quenvaris-tv-app';

/**
 * Keeps the screen lit. The system can't promise it to an application in the background, and forgets it with a window
 * that it makes anew: so it is asked again at each return.
 */
export function keepScreenAwake(): void {
  const ask = async () => {
    await guarded(log.debug, 'Tela não era mantida acesa', () => device.keepAwake.release(TAG));
    await guarded(log.warn, 'Falha ao manter a tela acesa', () => device.keepAwake.acquire(TAG));
  };
  void ask();
  subscribeAppLifecycle(({ phase }) => {
    if (phase === 'foreground') void ask();
  });
}
