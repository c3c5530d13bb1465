/** The radio as one of the screen's workers: its programme with the files, what plays it, and its record. */
import { allDone } from '../../lib/allDone';
import { screen } from '../screen';
import { radioPlayer } from './playing/RadioPlayer';
import { initRadio, radioSyncService, resumeRadio } from './radioService';
import { radioRecord } from './record/RadioRecord';

class RadioWorker {
  private loaded: Promise<void> | null = null;

  /** At the start and at each connection. Waits for nothing: a busy disk must not hold up the other workers. */
  readonly start = (): void => {
    radioPlayer.start();
    this.loaded ??= initRadio();
    void this.loaded.then(() => screen.isConnected && resumeRadio());
  };

  /** Fades out. The next start plays on. */
  readonly rest = async (): Promise<void> => {
    radioSyncService.rest();
    await radioPlayer.rest();
    // Only now is all in it that was heard.
    await radioRecord.rest();
  };

  /** Silent at once; completes when nothing of the account is left. The next owner's programme plays as it comes. */
  readonly forget = (): Promise<void> =>
    allDone([radioPlayer.forget(), radioSyncService.forget(), radioRecord.forget()]);
}

export const radioWorker = new RadioWorker();
