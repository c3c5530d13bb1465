import { Listeners } from '../../../src/lib/Listeners';
import type { Scene, TelevisionEvents } from '../../../src/platform/browser/protocol';
import { PackageWatchdog } from './PackageWatchdog';
import { PACKAGE_NAME } from './PackageInstaller';
import { ScreenLight } from './ScreenLight';

type Happening = {
  [Name in keyof TelevisionEvents]: { event: Name; payload: TelevisionEvents[Name] };
}[keyof TelevisionEvents];

const FREEZE_MS = 40_000;
const FLICKER_MS = 3_000;
const FLICKERS = 3;

/** The system under the player: what it shows in front of it, and what goes wrong there. */
export class TelevisionSystem {
  scene: Scene = 'player';
  /** Whether a player in the background gets to the front when it asks for it. */
  letsPlayerReturn = true;
  dateAheadMs = 0;
  readonly light = new ScreenLight();
  readonly watchdog = new PackageWatchdog(() => this.tell({ event: 'RESTART', payload: null }));
  private readonly listeners = new Listeners<[Happening]>();
  private flickering: NodeJS.Timeout | undefined;

  subscribe(listener: (happening: Happening) => void): () => void {
    return this.listeners.add(listener);
  }

  show(scene: Scene): void {
    this.scene = scene;
    this.tell({ event: 'SCENE', payload: { scene } });
  }

  /** As Android does, it doesn't say when it refuses. */
  openApplication(packageId: string): void {
    if (packageId !== PACKAGE_NAME) throw new Error(`No application ${packageId}`);
    if (this.letsPlayerReturn && this.scene !== 'standby') this.show('player');
  }

  startActivity(action: string): void {
    if (!action.startsWith('android.settings.')) throw new Error(`No screen for ${action}`);
    this.show('settings');
  }

  freeze(times: number): void {
    this.tell({ event: 'FREEZE', payload: { ms: FREEZE_MS, times } });
  }

  setDate(daysAhead: number): void {
    this.dateAheadMs = daysAhead * 86_400_000;
    this.tell({ event: 'DATE', payload: { aheadMs: this.dateAheadMs } });
  }

  /** The device takes the internet for lost, and found, a few times. */
  flickerInternet(): void {
    clearInterval(this.flickering);
    let changes = 0;
    const change = () => {
      changes += 1;
      this.tell({ event: 'INTERNET', payload: { isReachable: changes % 2 === 0 } });
      if (changes === 2 * FLICKERS) clearInterval(this.flickering);
    };
    this.flickering = setInterval(change, FLICKER_MS);
    change();
  }

  restart(): void {
    this.tell({ event: 'RESTART', payload: null });
  }

  close(): void {
    clearInterval(this.flickering);
    this.watchdog.close();
  }

  tell(happening: Happening): void {
    this.listeners.tell(happening);
  }
}
