import { errorText } from '../../../lib/errorText';
import { guardedSync } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import type { VideoEvents, VideoPlayer } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import type { Rescue } from '../rescue/FilmRescue';
import type { Showing } from '../Showing';
import type { PlayerHealthCheck } from './PlayerHealthCheck';
import { evaluateVideoCompletion, isAtItsEnd } from './videoCompletionRule';

const log = getLogger('video-events');

const MOST_PLAY_RETRIES = 2;
const PLAY_RETRY_MS = 500;
/** Some players stop at the end of a video and never say so. */
const END_FALLBACK_MS = 10_000;
/** Others stand there and say that they play. */
const END_MARGIN_MS = 2_000;
/** For a film that plays to be seen, in case nobody tells of that: it must not stay covered. */
const PICTURE_LIMIT_MS = 500;
/** For one that the device says it can't decode, and that is given up without a picture: the first may take its time. */
const DOUBTFUL_PICTURE_LIMIT_MS = 900;

interface ListenersHost {
  player: VideoPlayer;
  showing: Showing;
  health: PlayerHealthCheck;
  rescue: Rescue;
  /** The video on the screen; null while an image is, behind which the player may load another one. */
  video(): Media | null;
  isSingleVideo(): boolean;
  isHeld(): boolean;
  onReleased(): void;
  /** A video can be seen. */
  onPicture(): void;
}

/** What the player's events mean for the item on the screen. */
export class VideoEventListeners {
  private readonly sinceStart = new Stopwatch();
  private isPlayedOut = false;
  private endWatch: ReturnType<typeof setTimeout> | undefined;
  private playRetry: ReturnType<typeof setTimeout> | undefined;
  private picture: ReturnType<typeof setTimeout> | undefined;
  private playRetries = 0;
  /** The device says that it can't decode the picture of what the player holds. */
  private isUnsupported = false;
  private readonly stopListening: (() => void)[];

  constructor(private readonly host: ListenersHost) {
    const { player } = host;
    this.stopListening = [
      player.on('end', () => this.onEnd()),
      player.on('status', (event) => this.onStatus(event)),
      player.on('playing', ({ isPlaying }) => this.onPlaying(isPlaying)),
      player.on('picture', () => this.onPicture()),
      player.on('sourceLoaded', (event) => this.onSourceLoaded(event)),
    ];
  }

  get hasStarted(): boolean {
    return this.sinceStart.isRunning;
  }

  get hasPlayedOut(): boolean {
    return this.isPlayedOut;
  }

  /** For a new item, or the same one from its start. */
  reset(): void {
    this.sinceStart.reset();
    this.isPlayedOut = false;
    this.playRetries = 0;
    clearTimeout(this.endWatch);
    clearTimeout(this.playRetry);
    clearTimeout(this.picture);
  }

  /** A film that plays already won't tell of its start again. */
  catchUp(): void {
    if (this.host.player.isPlaying) this.onPlaying(true);
  }

  dispose(): void {
    this.reset();
    this.stopListening.forEach((stop) => stop());
  }

  private onEnd(): void {
    if (!this.hasStarted) {
      log.debug('Fim de vídeo ignorado: ainda não iniciou');
      return;
    }
    if (!this.host.video()) return;
    const { isReal, ...facts } = evaluateVideoCompletion(this.host.player, this.sinceStart.elapsedMs);
    if (isReal) this.complete();
    else log.warn('Fim espúrio de vídeo ignorado', facts);
  }

  private complete(): void {
    const { showing, health, rescue } = this.host;
    log.info('Vídeo completado', { id: this.host.video()?.id });
    clearTimeout(this.endWatch);
    rescue.onPlayedOut();
    health.reportVideoCompleted();
    if (!this.host.isSingleVideo()) {
      this.isPlayedOut = true;
      showing.end();
      return;
    }
    // One that loops never ends: each round is a showing of its own.
    showing.start({ forceRefresh: true });
    this.watchEnd();
  }

  private onStatus({ status, error }: VideoEvents['status']): void {
    if (error || status === 'error') this.onFailure(error?.message);
    else if (status === 'readyToPlay' && this.host.video()) this.onReady();
  }

  private onFailure(message: string | undefined): void {
    const { player, health, rescue } = this.host;
    const media = this.host.video();
    log.error('Video player error', { error: message ?? 'unknown', type: media?.type });
    if (media) {
      health.reportError();
      rescue.onPlayerError(message);
      return;
    }
    // It was being made ready behind an image, which goes on.
    this.host.onReleased();
    player
      .replace(null)
      .catch((reason: unknown) => log.debug('Falha ao liberar decoder', { error: errorText(reason) }));
  }

  private onReady(): void {
    const { showing, health } = this.host;
    log.info('Video pronto para tocar', { title: this.host.video()?.title });
    if (this.hasStarted || showing.hasEnded) return;
    health.reportVideoLoaded();
    this.retryPlay();
  }

  private retryPlay(): void {
    clearTimeout(this.playRetry);
    if (this.playRetries >= MOST_PLAY_RETRIES) return;
    this.playRetry = setTimeout(() => {
      if (this.hasStarted || this.host.showing.hasEnded || this.host.isHeld()) return;
      this.playRetries += 1;
      log.warn('Vídeo pronto sem iniciar — tentando play novamente', { retry: this.playRetries });
      guardedSync(log.warn, 'Falha ao iniciar vídeo', () => this.host.player.play());
      this.retryPlay();
    }, PLAY_RETRY_MS);
  }

  private onPlaying(isPlaying: boolean): void {
    const { showing, health } = this.host;
    const media = this.host.video();
    if (!media) return;
    if (isPlaying) clearTimeout(this.playRetry);
    clearTimeout(this.picture);
    if (isPlaying) {
      // One that was made ready behind an image may have a picture all the same, and shows it at once.
      const awaited = () => (this.isUnsupported ? this.refuse() : this.onPicture());
      this.picture = setTimeout(awaited, this.isUnsupported ? DOUBTFUL_PICTURE_LIMIT_MS : PICTURE_LIMIT_MS);
    }
    health.reportActivity();
    if (!isPlaying) health.reportPlaybackPaused();
    if (isPlaying && !this.hasStarted) {
      this.sinceStart.start();
      log.info('Vídeo iniciado', { id: media.id });
      health.reportVideoStarted();
      showing.start();
    }
    if (isPlaying) this.watchEnd();
    else this.watchPause();
  }

  /** Looks whether the film stands at its end when it should be over. */
  private watchEnd(): void {
    clearTimeout(this.endWatch);
    const { player } = this.host;
    const { duration } = player;
    if (duration <= 0) return;
    const remainingMs = Math.max(duration - player.position, 0) * 1000;
    this.endWatch = setTimeout(() => {
      if (!isAtItsEnd(player)) {
        // Something held it up.
        this.watchEnd();
        return;
      }
      log.warn('Vídeo parado no fim sem evento de fim', { id: this.host.video()?.id });
      if (this.host.isSingleVideo()) player.position = 0;
      this.complete();
    }, remainingMs + END_MARGIN_MS);
  }

  private watchPause(): void {
    clearTimeout(this.endWatch);
    const { showing } = this.host;
    if (!this.hasStarted || showing.hasEnded || this.host.isSingleVideo()) return;
    const isStillShown = showing.follow();
    this.endWatch = setTimeout(() => {
      // Whoever holds the player has paused it.
      if (!isStillShown() || this.host.isHeld()) return;
      log.warn('Sem evento de fim após pausa — forçando avanço', { id: this.host.video()?.id });
      showing.end();
    }, END_FALLBACK_MS);
  }

  private onPicture(): void {
    // It may have been made ready behind an image.
    if (!this.hasStarted || !this.host.video()) return;
    clearTimeout(this.picture);
    // The device tells of it only once.
    this.isUnsupported = false;
    this.host.onPicture();
  }

  private onSourceLoaded({ duration, videoTracks }: VideoEvents['sourceLoaded']): void {
    this.isUnsupported = !videoTracks.some(({ isSupported }) => isSupported);
    if (!this.host.video()) return;
    const seconds = duration || this.host.player.duration;
    if (seconds > 0 && !this.isUnsupported) return;
    log.error('Fonte de vídeo sem duração válida — pulando mídia', {
      duration: seconds,
      tracks: videoTracks.length,
    });
    this.refuse();
  }

  private refuse(): void {
    const { player, rescue } = this.host;
    guardedSync(log.debug, 'Falha ao pausar vídeo', () => player.pause());
    rescue.onUnplayable(this.isUnsupported ? 'Unsupported video tracks' : 'Invalid video duration');
  }
}
