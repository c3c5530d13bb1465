import { sleep } from '../../../lib/sleep';
import { Stopwatch } from '../../../lib/Stopwatch';
import { type Screen, screen } from '../../screen';

const LOOK_MS = 5_000;
/** A playlist whose files never come must not silence the radio as well. */
const LONGEST_WAIT_MS = 1_800_000;

/** Leaves a weak line to the playlist until there is something to see. The programme can also come before the login. */
export class FirstPicture {
  private readonly wait = new Stopwatch();

  constructor(private readonly owner: Pick<Screen, 'awaitsFirstFile' | 'token'> = screen) {}

  readonly shown = async (signal: AbortSignal): Promise<void> => {
    if (!this.wait.isRunning) this.wait.start();
    while (this.isToWait && this.wait.isWithin(LONGEST_WAIT_MS) && !signal.aborted) await sleep(LOOK_MS);
    // The next owner's wait is another one.
    if (!this.isToWait) this.wait.reset();
  };

  private get isToWait(): boolean {
    return !this.owner.token || this.owner.awaitsFirstFile;
  }
}
