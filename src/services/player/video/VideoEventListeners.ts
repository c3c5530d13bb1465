import { errorText } from '../../../lib/errorText';
import { guardedSync } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import { withoutAbsent } from '../../../lib/withoutAbsent';
import type { VideoEvents, VideoPlayer } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import type { mediaCacheService } from '../../mediaCacheService';
import type { safeReload } from '../../safeReload';
import type { healthEventBatcher } from '../../telemetry/healthEventBatcher';
import type { Showing } from '../Showing';
import type { CodecErrorReport, CodecFailureTracker } from './codecFailureTracker';
import type { PlayerHealthCheck } from './PlayerHealthCheck';
import type { RestartCulprits } from '../../restart/RestartCulprits';
import { evaluateVideoCompletion } from './videoCompletionRule';
import { restartOr, type VideoRecoveryHandlers } from './VideoRecoveryHandlers';

const log = getLogger('video-events');

const MOST_PLAY_RETRIES = 2;
const PLAY_RETRY_MS = 500;
/** Some players stop at the end of a video and never say so. */
const END_FALLBACK_MS = 10_000;
/** For a film that plays to be seen, in case nobody tells of that: it must not stay covered. */
const PICTURE_LIMIT_MS = 500;

interface ListenersHost {
  player: VideoPlayer;
  showing: Showing;
  health: PlayerHealthCheck;
  recovery: VideoRecoveryHandlers;
  codecFailures: CodecFailureTracker;
  culprits: RestartCulprits;
  healthEvents: Pick<typeof healthEventBatcher, 'enqueue'>;
  files: Pick<typeof mediaCacheService, 'reportUnplayableFile'>;
  reload: typeof safeReload;
  /** The video on the screen; null while an image is, behind which the player may load another one. */
  video(): Media | null;
  source(): string | null;
  isSingleVideo(): boolean;
  isHeld(): boolean;
  onReleased(): void;
  /** A video can be seen. */
  onPicture(): void;
}

/** What the player's events mean for the item on the screen. */
export class VideoEventListeners {
  private readonly sinceStart = new Stopwatch();
  private endFallback: ReturnType<typeof setTimeout> | undefined;
  private playRetry: ReturnType<typeof setTimeout> | undefined;
  private picture: ReturnType<typeof setTimeout> | undefined;
  private playRetries = 0;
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

  /** For a new item, or the same one from its start. */
  reset(): void {
    this.sinceStart.reset();
    this.playRetries = 0;
    clearTimeout(this.endFallback);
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
    const { player, showing, health, codecFailures, culprits } = this.host;
    if (!this.hasStarted) {
      log.debug('Fim de vídeo ignorado: ainda não iniciou');
      return;
    }
    const media = this.host.video();
    if (!media) return;
    const { isReal, ...facts } = evaluateVideoCompletion(player, this.sinceStart.elapsedMs);
    if (!isReal) {
      log.warn('Fim espúrio de vídeo ignorado', facts);
      return;
    }
    log.info('Vídeo completado', { id: media.id });
    codecFailures.reportVideoSuccess();
    const source = this.host.source();
    if (source) void culprits.forgive(source);
    health.reportVideoCompleted();
    clearTimeout(this.endFallback);
    // One that loops never ends: each round is a showing of its own.
    if (this.host.isSingleVideo()) showing.start({ forceRefresh: true });
    else showing.end();
  }

  private onStatus({ status, error }: VideoEvents['status']): void {
    if (error || status === 'error') this.onFailure(error?.message);
    else if (status === 'readyToPlay' && this.host.video()) this.onReady();
  }

  private onFailure(message: string | undefined): void {
    const { player, health, healthEvents } = this.host;
    const media = this.host.video();
    log.error('Video player error', { error: message ?? 'unknown', type: media?.type });
    if (!media) {
      // It was being made ready behind an image, which goes on.
      this.host.onReleased();
      player
        .replace(null)
        .catch((reason: unknown) => log.debug('Falha ao liberar decoder', { error: errorText(reason) }));
      return;
    }
    health.reportError();
    const report = this.host.codecFailures.reportCodecError(message);
    if (report.sustainedNow) {
      guardedSync(log.warn, 'Falha ao enviar evento de saúde', () =>
        healthEvents.enqueue({
          eventType: 'media_stall',
          ...withoutAbsent({ mediaId: media.id, mediaTitle: media.title }),
          detail: `codec_failure:sustained:${report.consecutiveFailures}`,
        }),
      );
    }
    if (report.isCodecFailure) {
      void this.repairDecoder(report, message);
      return;
    }
    guardedSync(log.debug, 'Falha ao pausar vídeo', () => player.pause());
    this.fail(message ? `Video error: ${message}` : 'Video status error');
  }

  private async repairDecoder({ action }: CodecErrorReport, message: string | undefined): Promise<void> {
    const { showing, recovery } = this.host;
    const source = this.host.source();
    if (action === 'restart') {
      log.error('Falha de codec persistente — reiniciando app p/ liberar decoders');
      return this.restart('codec_failure_persistent', source, message);
    }
    if (!source || showing.hasEnded) {
      log.warn('Falha de codec sem fonte p/ retry — reiniciando app');
      return this.restart('codec_no_retry_source', source, message);
    }
    try {
      if (await recovery.releaseAndReload(source, 'codec')) {
        log.info('Codec release+retry concluído (mesma mídia)');
      }
    } catch (error) {
      log.error('Codec release+retry falhou — reiniciando app', { error: errorText(error) });
      await this.restart('codec_release_failed', source, message);
    }
  }

  /** A video that had its restart and fails again is at fault itself. */
  private async restart(reason: string, source: string | null, message: string | undefined): Promise<void> {
    const { showing, culprits, reload } = this.host;
    const isStillShown = showing.follow();
    const goOn = () => {
      if (isStillShown()) this.fail(`Video error: ${message ?? reason}`);
    };
    if (source && (await culprits.hadItsRestart(source))) goOn();
    else await restartOr(goOn, reload(reason, 'VideoEventListeners'));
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
    health.reportActivity();
    if (!isPlaying) health.reportPlaybackPaused();
    clearTimeout(this.endFallback);
    if (isPlaying && !this.hasStarted) {
      this.sinceStart.start();
      log.info('Vídeo iniciado', { id: media.id });
      this.picture = setTimeout(() => this.onPicture(), PICTURE_LIMIT_MS);
      health.reportVideoStarted();
      showing.start();
    }
    if (isPlaying || !this.hasStarted || showing.hasEnded || this.host.isSingleVideo()) return;
    const isStillShown = showing.follow();
    this.endFallback = setTimeout(() => {
      // Whoever holds the player has paused it.
      if (!isStillShown() || this.host.isHeld()) return;
      log.warn('Sem evento de fim após pausa — forçando avanço', { id: media.id });
      showing.end();
    }, END_FALLBACK_MS);
  }

  private onPicture(): void {
    // It may have been made ready behind an image.
    if (!this.hasStarted || !this.host.video()) return;
    clearTimeout(this.picture);
    this.host.onPicture();
  }

  private onSourceLoaded({ duration, videoTracks }: VideoEvents['sourceLoaded']): void {
    if (!this.host.video()) return;
    const { player } = this.host;
    const isUnsupported = !videoTracks.some(({ isSupported }) => isSupported);
    const seconds = duration || player.duration;
    if (seconds > 0 && !isUnsupported) return;
    log.error('Fonte de vídeo sem duração válida — pulando mídia', {
      duration: seconds,
      tracks: videoTracks.length,
    });
    guardedSync(log.debug, 'Falha ao pausar vídeo', () => player.pause());
    this.fail(isUnsupported ? 'Unsupported video tracks' : 'Invalid video duration');
  }

  /** The file may be at fault, and is fetched again when that goes on. */
  private fail(reason: string): void {
    const { showing, files } = this.host;
    const media = this.host.video();
    if (media && !showing.hasEnded) void files.reportUnplayableFile(media);
    showing.fail(reason);
  }
}
