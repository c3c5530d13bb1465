import { errorText } from '../../../lib/errorText';
import { failAfter } from '../../../lib/failAfter';
import { guardedSync } from '../../../lib/guarded';
import { sleep } from '../../../lib/sleep';
import type { VideoPlayer } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import type { safeReload } from '../../safeReload';
import type { Showing } from '../Showing';

const log = getLogger('media-transition');

const RELEASE_PAUSE_MS = 200;
/** A player that needs a repair may never answer. */
const ANSWER_LIMIT_MS = 10_000;
/** In a row, without a new item or a repair that helped between them. */
const DEATH_SPIRAL = 3;

export interface RecoveryHost {
  player: VideoPlayer;
  showing: Showing;
  /** The file of the video on the screen, when it is known to be there. */
  source(): string | null;
  /** The player holds nothing, or something else. */
  onReleased(): void;
  /** It was told to play the same video from its start. */
  onReloaded(): void;
  onRemountNeeded(): void;
  onExhausted(): void;
  reload: typeof safeReload;
}

/** What is done about a video that doesn't move: load it again, then a new player, then the next item. */
export class VideoRecoveryHandlers {
  private tier = 0;
  private exhaustions = 0;

  constructor(private readonly host: RecoveryHost) {}

  /** For a new item. */
  reset(): void {
    this.tier = 0;
    this.exhaustions = 0;
  }

  onStuckDetected(): void {
    this.tier += 1;
    log.warn(`Player stuck — escalated recovery tier ${this.tier}`);
    if (this.tier > 1) {
      log.warn('Tier 2+ recovery — escalating to full remount');
      this.pause();
      this.host.onRemountNeeded();
      return;
    }
    const source = this.host.source();
    if (source === null) {
      this.host.showing.end();
      return;
    }
    // One that fails or hangs is left to the next escalation.
    this.releaseAndReload(source, 'tier1')
      .then((isDone) => isDone && log.info('Tier 1 recovery: release+reload complete'))
      .catch((error: unknown) => log.error('Tier 1 recovery failed', { error: errorText(error) }));
  }

  /** Frees the decoder and plays the same video from its start. False when the screen has moved on meanwhile. */
  async releaseAndReload(source: string, label: 'tier1' | 'codec'): Promise<boolean> {
    const { player, showing } = this.host;
    const isStillShown = showing.follow();
    this.pause();
    this.host.onReleased();
    await withRecoveryTimeout(player.replace(null), `${label}-release`);
    await sleep(RELEASE_PAUSE_MS);
    if (!isStillShown()) return false;
    await withRecoveryTimeout(player.replace(source), `${label}-reload`);
    if (!isStillShown()) return false;
    this.host.onReloaded();
    return true;
  }

  /** It moves again. */
  onRecovered(): void {
    this.reset();
    log.info('Player recovered');
  }

  onRecoveryExhausted(): void {
    this.exhaustions += 1;
    this.tier = 0;
    this.host.onExhausted();
    log.error(`Recovery exhausted (all tiers) — skipping media, consecutive: ${this.exhaustions}`);
    if (this.exhaustions < DEATH_SPIRAL) {
      this.pause();
      this.host.showing.end();
      return;
    }
    log.error(`Decoder death spiral detected (${this.exhaustions} consecutive exhaustions) — restarting app`);
    void restartOr(
      () => this.host.showing.end(),
      this.host.reload('decoder_death_spiral', 'MediaTransition'),
    );
  }

  private pause(): void {
    guardedSync(log.debug, 'Falha ao pausar vídeo', () => this.host.player.pause());
  }
}

function withRecoveryTimeout<T>(operation: Promise<T>, label: string): Promise<T> {
  return failAfter(
    operation,
    ANSWER_LIMIT_MS,
    () => new Error(`Recovery timeout: ${label} (${ANSWER_LIMIT_MS}ms)`),
  );
}

/** A restart that was refused, or has failed, leaves the screen to go on without it. */
export async function restartOr(goOn: () => void, reloading: Promise<unknown>): Promise<void> {
  await reloading.catch((error: unknown) => log.error('Reload falhou', { error: errorText(error) }));
  goOn();
}
