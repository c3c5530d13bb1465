/** The radio as one of the screen's workers: its programme with the files, what plays it, and its record. */
import { allDone } from '../../lib/allDone';
import { screen } from '../screen';
import { type AppLifecycleEvent, subscribeAppLifecycle } from '../supervision/appLifecycle';
import { radioPlayer } from './playing/RadioPlayer';
import { initRadio, radioSyncService, resumeRadio } from './radioService';
import { radioRecord } from './record/RadioRecord';

class RadioWorker {
  private loaded: Promise<void> | null = null;
  private isOn = false;
  /** The television sleeps, or somebody has left the player for something else. */
  private isAway = false;
  private isFollowing = false;

  /** At the start and at each connection. Waits for nothing: a busy disk must not hold up the other workers. */
  readonly start = (): void => {
    this.isOn = true;
    if (!this.isFollowing) subscribeAppLifecycle(this.follow);
    this.isFollowing = true;
    if (!this.isAway) radioPlayer.start();
    this.loaded ??= initRadio();
    void this.loaded.then(() => screen.isConnected && resumeRadio());
  };

  /** Fades out. The next start plays on. */
  readonly rest = async (): Promise<void> => {
    this.isOn = false;
    radioSyncService.rest();
    await radioPlayer.rest();
    // Only now is all in it that was heard.
    await radioRecord.rest();
  };

  /** Silent at once; completes when nothing of the account is left. The next owner's programme plays as it comes. */
  readonly forget = (): Promise<void> =>
    allDone([radioPlayer.forget(), radioSyncService.forget(), radioRecord.forget()]);

  /** Songs that nobody hears would be reported as played. A technician in the settings still hears them. */
  private readonly follow = ({ phase, isExpected }: AppLifecycleEvent): void => {
    if (phase === 'sustained-background' && !isExpected) {
      this.isAway = true;
      void radioPlayer.rest();
    }
    if (phase !== 'foreground') return;
    this.isAway = false;
    if (this.isOn) radioPlayer.start();
  };
}

export const radioWorker = new RadioWorker();
