import { errorText } from '../../../lib/errorText';
import { failAfter } from '../../../lib/failAfter';
import { guarded, guardedSync } from '../../../lib/guarded';
import { inTime } from '../../../lib/inTime';
import { basename } from '../../../lib/paths';
import { sleep } from '../../../lib/sleep';
import { Stopwatch } from '../../../lib/Stopwatch';
import type { KeyValueStore, VideoPlayer } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';
import { fileKey } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import type { Showing } from '../Showing';

const log = getLogger('video-renderer');

const FIRST_LIMIT_MS = 8_000;
const LONGEST_LIMIT_MS = 15_000;
const GROWTH = 1.5;
/** A player that needs help may never answer. */
const RECOVERY_LIMIT_MS = 10_000;
const RELEASE_PAUSE_MS = 200;
const PRELOAD_DELAY_MS = 1_000;
const POST_RELOAD_PAUSE_MS = 2_000;

export interface VideoRequest {
  media: Media;
  /** Null while its file isn't there yet. */
  source: string | null;
  isSingleVideo: boolean;
}

interface LoaderHost {
  player: VideoPlayer;
  showing: Showing;
  storage: KeyValueStore;
  releaseDecoderBeforeLoad: boolean;
  /** It was told to play. */
  onLoaded(): void;
  /** The video goes on in another showing. */
  onPlaysAlready(): void;
  onFailed(reason: string, facts: { hasHung: boolean }): void;
  isHeld(): boolean;
  /** Somebody else has the decoder. */
  isReleased(): boolean;
}

class LoadTimeout extends Error {}

type Limit = (filling: Promise<void>) => Promise<void>;

/** Brings one video after the other into the one player. */
export class VideoLoader {
  private wanted: VideoRequest | null = null;
  /** What was last told to play, and in which showing. */
  private shown: { showing: number | null; file: string } | null = null;
  /** The file that the player holds. */
  private held: string | null = null;
  /** Counts what was done to that: whoever fills or empties the player last is right. */
  private changes = 0;
  private readonly loading = new Stopwatch();
  private failures = 0;
  private preload: ReturnType<typeof setTimeout> | undefined;
  private isDisposed = false;
  /** Just after an update the device is busy, and a video that starts at once would stutter. */
  private postReloadPause: Promise<boolean> | null;

  constructor(private readonly host: LoaderHost) {
    this.postReloadPause = guarded(log.warn, 'Post-OTA cooldown check failed', () =>
      inTime(host.storage.get(ACCOUNT_KEYS.POST_RELOAD), POST_RELOAD_PAUSE_MS, null),
    ).then((marker) => marker === 'true');
  }

  get loadingForMs(): number | null {
    return this.loading.isRunning ? this.loading.elapsedMs : null;
  }

  /** The video on the screen was loaded and told to play. */
  get isReady(): boolean {
    return this.shown?.showing === this.host.showing.number && !this.loading.isRunning;
  }

  /** Shows this video from its start, or waits for its file. */
  show(request: VideoRequest): void {
    clearTimeout(this.preload);
    this.wanted = request;
    const { media, source } = request;
    if (source === null) {
      if (media.url) return;
      log.warn('Nenhuma source disponível para vídeo — avançando', { id: media.id });
      this.host.showing.fail('No video source available');
      return;
    }
    // The one that loads is looked at again when it has settled.
    if (this.loading.isRunning) return;
    if (this.shouldReloadVideo(request, source)) void this.load(request, source);
    else this.resume();
  }

  /** Frees the decoder and loads the same video anew. False when the screen has moved on meanwhile. */
  async loadAgain({ media, source }: VideoRequest, label: string): Promise<boolean> {
    const { player, showing } = this.host;
    if (source === null) return false;
    const isStillShown = showing.follow();
    guardedSync(log.debug, 'Falha ao pausar vídeo', () => player.pause());
    this.forgetHeld();
    await withRecoveryTimeout(player.replace(null), `${label}-release`);
    await sleep(RELEASE_PAUSE_MS);
    if (!isStillShown()) return false;
    await this.fill(media, source, (filling) => withRecoveryTimeout(filling, `${label}-reload`));
    return isStillShown() && !this.host.isReleased();
  }

  /** Another kind of item is on the screen; the player keeps its picture and waits. */
  rest(preload: Media | null): void {
    const { player } = this.host;
    this.wanted = null;
    this.shown = null;
    guardedSync(log.debug, 'Falha ao pausar vídeo', () => player.pause());
    clearTimeout(this.preload);
    if (!preload?.localPath || versionOf(preload, preload.localPath) === this.held) return;
    this.preload = setTimeout(() => void this.prepare(preload), PRELOAD_DELAY_MS);
  }

  /** The player was emptied or reloaded by somebody else. */
  forgetHeld(): void {
    this.changes += 1;
    this.held = null;
  }

  dispose(): void {
    this.isDisposed = true;
    this.wanted = null;
    clearTimeout(this.preload);
  }

  private shouldReloadVideo({ media, isSingleVideo }: VideoRequest, source: string): boolean {
    const { shown } = this;
    if (shown?.showing !== this.host.showing.number) return true;
    // Other videos take up a new file when they come back; one that loops never leaves.
    return isSingleVideo && shown.file !== versionOf(media, source);
  }

  private resume(): void {
    const { player } = this.host;
    if (this.host.isHeld()) return;
    if (player.isPlaying) {
      this.host.onPlaysAlready();
      return;
    }
    guardedSync(log.debug, 'Falha ao retomar vídeo', () => player.play());
    if (!player.isPlaying) this.host.onLoaded();
  }

  private async prepare(media: Media): Promise<void> {
    const { localPath: source } = media;
    if (!source || this.loading.isRunning || this.wanted) return;
    const { player } = this.host;
    try {
      await this.fill(media, source, (filling) => inLimit(filling, LONGEST_LIMIT_MS));
      if (this.wanted || this.isDisposed) return;
      player.pause();
      log.info('Preloaded next video while image displaying', { file: basename(source) });
    } catch (error) {
      log.debug('Preload failed (non-critical)', { error: errorText(error) });
    }
  }

  private async load(request: VideoRequest, source: string): Promise<void> {
    const { showing } = this.host;
    const isStillShown = showing.follow();
    const limitMs = Math.floor(Math.min(FIRST_LIMIT_MS * GROWTH ** this.failures, LONGEST_LIMIT_MS));
    const { id, title } = request.media;
    log.info('Carregando vídeo', { title, adaptiveTimeoutMs: limitMs, consecutiveFailures: this.failures });
    const sinceRequest = new Stopwatch();
    sinceRequest.start();
    this.loading.start();
    let failure: unknown = null;
    try {
      // Before the film is there: whoever lets the player go on meanwhile would begin it.
      if (await this.takePostReloadPause()) await sleep(POST_RELOAD_PAUSE_MS);
      await this.bring(request, source, limitMs);
    } catch (error) {
      failure = error;
    }
    this.loading.reset();
    if (this.isDisposed) return;
    if (this.wanted !== request) {
      // Another video, or a newer word about this one, came meanwhile: that decides.
      const next = this.wanted;
      this.wanted = null;
      if (next) this.show(next);
      else log.warn('setupVideo load discarded (cancelled/stale)', { id });
      return;
    }
    if (!isStillShown()) {
      log.warn('Carga de vídeo obsoleta — ignorando', { id });
      return;
    }
    if (failure !== null) {
      this.fail(failure);
      return;
    }
    this.play(request, source);
    log.info('Vídeo carregado — aguardando início de reprodução', { tookMs: sinceRequest.elapsedMs });
  }

  private async bring(request: VideoRequest, source: string, limitMs: number): Promise<void> {
    const { player, releaseDecoderBeforeLoad } = this.host;
    const isBroken = player.status === 'error';
    // A video that comes back, or was made ready, needs no loading.
    const isThere = this.held === versionOf(request.media, source) && !isBroken;
    if (!isThere) {
      if (isBroken) log.warn('Player in error state before load — resetting');
      if (isBroken || releaseDecoderBeforeLoad) {
        await guarded(log.debug, 'Falha ao liberar decoder', () => inLimit(player.replace(null), limitMs));
      }
      guardedSync(log.debug, 'Falha ao pausar vídeo', () => player.pause());
    }
    player.loop = request.isSingleVideo;
    if (!isThere) await this.fill(request.media, source, (filling) => inLimit(filling, limitMs));
  }

  private async fill(media: Media, source: string, limit: Limit): Promise<void> {
    if (this.host.isReleased()) return;
    this.forgetHeld();
    const { changes } = this;
    await limit(this.host.player.replace(source));
    if (changes === this.changes) this.held = versionOf(media, source);
  }

  private play({ media }: VideoRequest, source: string): void {
    const { player, showing } = this.host;
    this.failures = 0;
    this.shown = { showing: showing.number, file: versionOf(media, source) };
    guardedSync(log.warn, 'Falha ao iniciar vídeo', () => {
      if (player.position !== 0) player.position = 0;
      if (!this.host.isHeld()) player.play();
    });
    this.host.onLoaded();
  }

  private fail(error: unknown): void {
    this.failures += 1;
    this.shown = null;
    log.error('Erro ao carregar vídeo', { error: errorText(error), failures: this.failures });
    this.host.onFailed(errorText(error), { hasHung: error instanceof LoadTimeout });
  }

  private async takePostReloadPause(): Promise<boolean> {
    const pause = this.postReloadPause;
    this.postReloadPause = null;
    return (await pause) ?? false;
  }
}

/** Another one for a file that has taken the place of the one that was played. */
const versionOf = (media: Media, source: string) => fileKey({ ...media, localPath: source });

const inLimit = (replacing: Promise<void>, limitMs: number) =>
  failAfter(replacing, limitMs, () => new LoadTimeout(`Video load timeout (${limitMs}ms)`));

function withRecoveryTimeout<T>(operation: Promise<T>, label: string): Promise<T> {
  return failAfter(
    operation,
    RECOVERY_LIMIT_MS,
    () => new Error(`Recovery timeout: ${label} (${RECOVERY_LIMIT_MS}ms)`),
  );
}
