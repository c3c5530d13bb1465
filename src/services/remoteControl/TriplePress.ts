import { getLogger } from '../logging/getLogger';

const log = getLogger('tv-event-monitor');

const PRESSES = 3;
const WINDOW_MS = 2000;

/** Three presses within two seconds of the first one; later ones don't lengthen them. */
export class TriplePress {
  private count = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly onComplete: () => void) {}

  register(): void {
    if (this.count === 0) {
      this.timer = setTimeout(() => {
        log.info('Triple press window expired', { count: this.count });
        this.count = 0;
      }, WINDOW_MS);
    }
    this.count += 1;
    log.info('Triple press progress', { count: this.count });
    if (this.count < PRESSES) return;
    log.info('Triple press detected');
    clearTimeout(this.timer);
    this.count = 0;
    this.onComplete();
  }
}
