import { guardedSync } from '../../../lib/guarded';
import { device, type KeyValueStore, type VideoPlayer, type VideoPlayers } from '../../../platform';
import { getDeviceCapability } from '../../device/deviceCapability';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import { mediaCacheService } from '../../mediaCacheService';
import { safeReload } from '../../safeReload';
import { healthEventBatcher } from '../../telemetry/healthEventBatcher';
import type { Showing } from '../Showing';
import { codecFailureTracker } from './codecFailureTracker';
import { PlayerHealthCheck } from './PlayerHealthCheck';
import { restartCulprits } from '../../restart/RestartCulprits';
import { VideoEventListeners } from './VideoEventListeners';
import { VideoLoader } from './VideoLoader';
import { VideoRecoveryHandlers } from './VideoRecoveryHandlers';

const log = getLogger('video-renderer');
const transitionLog = getLogger('media-transition');

export interface VideoInputs {
  /** What the screen shows, which may be no video. */
  media: Media | null;
  /** Another text begins another showing. */
  sessionKey: string;
  refreshNonce: number;
  source: string | null;
  /** The video to be made ready while something else is shown. */
  preload: Media | null;
  isSingleVideo: boolean;
  /** 0 to 1. */
  volume: number;
  muted: boolean;
  /** Something else has the screen, or the line: nothing plays, and nothing is held against the player. */
  isHeld: boolean;
  isShuttingDown: boolean;
}

export interface VideoSurroundings {
  /** A video can be seen. */
  onPicture(): void;
  onPositionAdvance(): void;
  /** Only a new player can help. */
  onRemountNeeded(): void;
  onRecoveryExhausted(): void;
  /** The player works. */
  onRecovered(): void;
  /** A shutdown waits for the hardware decoder. */
  onDecoderReleased(): void;
}

interface Services {
  players: VideoPlayers;
  storage: KeyValueStore;
  reload: typeof safeReload;
}

export const AT_REST: VideoInputs = {
  media: null,
  sessionKey: '',
  refreshNonce: 0,
  source: null,
  preload: null,
  isSingleVideo: false,
  volume: 1,
  muted: false,
  isHeld: false,
  isShuttingDown: false,
};

/** The one player of all videos of a playlist, with everything that keeps it playing. */
export class VideoPlayback {
  readonly player: VideoPlayer;
  private inputs = AT_REST;
  private readonly loader: VideoLoader;
  private readonly events: VideoEventListeners;
  private readonly health: PlayerHealthCheck;
  private readonly recovery: VideoRecoveryHandlers;

  constructor(
    private readonly showing: Showing,
    private readonly surroundings: VideoSurroundings,
    { players, storage, reload }: Services = {
      players: device.videoPlayers,
      storage: device.storage,
      reload: safeReload,
    },
  ) {
    const capability = getDeviceCapability();
    this.player = players.create({
      buffering: {
        forwardSeconds: capability.videoForwardBufferSeconds,
        minSecondsBeforePlayback: capability.videoMinBufferForPlaybackSeconds,
        maxBytes: capability.videoMaxBufferBytes,
      },
    });
    log.info('Video player criado', {
      videoMaxBufferBytes: capability.videoMaxBufferBytes,
      videoForwardBufferSeconds: capability.videoForwardBufferSeconds,
      tier: capability.tier,
    });
    const common = {
      player: this.player,
      showing,
      reload,
      source: () => this.inputs.source,
      isHeld: () => this.inputs.isHeld,
      onReleased: () => this.loader.forgetHeld(),
    };
    this.health = new PlayerHealthCheck({
      position: () => this.player.position,
      loadingForMs: () => this.loader.loadingForMs,
      onPositionAdvance: () => surroundings.onPositionAdvance(),
      onStuckDetected: () => this.recovery.onStuckDetected(),
      onRecoveryExhausted: () => this.recovery.onRecoveryExhausted(),
      onRecovered: () => this.recovery.onRecovered(),
      onPlaysOn: () => surroundings.onRecovered(),
    });
    this.recovery = new VideoRecoveryHandlers({
      ...common,
      onReloaded: () => this.playFromStart(),
      onRemountNeeded: () => surroundings.onRemountNeeded(),
      onExhausted: () => surroundings.onRecoveryExhausted(),
    });
    this.events = new VideoEventListeners({
      ...common,
      health: this.health,
      recovery: this.recovery,
      codecFailures: codecFailureTracker,
      culprits: restartCulprits,
      healthEvents: healthEventBatcher,
      files: mediaCacheService,
      video: () => this.video,
      isSingleVideo: () => this.inputs.isSingleVideo,
      onPicture: () => surroundings.onPicture(),
    });
    this.loader = new VideoLoader({
      ...common,
      storage,
      releaseDecoderBeforeLoad: capability.releaseDecoderBeforeVideoLoad,
      onLoaded: () => this.health.reportVideoLoaded(),
      onPlaysAlready: () => this.events.catchUp(),
      onPlayerHung: () => surroundings.onRemountNeeded(),
    });
  }

  /** Takes up whatever has changed on the screen; what hasn't plays on untouched. */
  update(next: VideoInputs): void {
    const before = this.inputs;
    this.inputs = next;
    const changed = (...names: (keyof VideoInputs)[]) => names.some((name) => next[name] !== before[name]);
    const isNewShowing = changed('sessionKey');

    if (isNewShowing) {
      this.events.reset();
      this.recovery.reset();
    }
    if (next.isShuttingDown) {
      if (!before.isShuttingDown) this.releaseForShutdown();
      return;
    }
    if (changed('volume')) this.player.volume = next.volume;
    if (changed('muted')) this.player.muted = next.muted;
    if (changed('isHeld')) this.changeHold();
    const wasPaused = before.isHeld || before.isShuttingDown;
    if (next.isHeld || !this.video) this.health.stop();
    else if (isNewShowing || wasPaused || before.media?.type !== 'video') this.health.watch();

    const isToBeShown =
      changed('refreshNonce', 'source', 'isSingleVideo', 'isShuttingDown') ||
      (next.isSingleVideo && changed('media'));
    if (isNewShowing || isToBeShown || (changed('preload') && !this.video)) this.show();
  }

  dispose(): void {
    this.health.stop();
    this.events.dispose();
    this.loader.dispose();
    guardedSync(log.warn, 'Falha ao liberar player', () => this.player.release());
  }

  private get video(): Media | null {
    const { media } = this.inputs;
    return media?.type === 'video' ? media : null;
  }

  private show(): void {
    const { source, refreshNonce, isSingleVideo, preload } = this.inputs;
    const media = this.video;
    if (!media) {
      this.loader.rest(preload);
      return;
    }
    this.player.loop = isSingleVideo;
    this.loader.show({ media, source, refreshNonce, isSingleVideo });
  }

  private playFromStart(): void {
    this.events.reset();
    guardedSync(log.warn, 'Falha ao iniciar vídeo', () => {
      this.player.position = 0;
      this.events.catchUp();
      if (!this.inputs.isHeld) this.player.play();
    });
  }

  private changeHold(): void {
    const { isHeld } = this.inputs;
    if (!this.video) return;
    log.debug(isHeld ? 'Pausing player' : 'Resuming player: no USB/OTA/background block');
    guardedSync(log.debug, 'Falha ao pausar ou retomar vídeo', () =>
      isHeld ? this.player.pause() : this.player.play(),
    );
    // Its proof of play was closed when the hold began.
    if (!isHeld && this.events.hasStarted) this.showing.start();
  }

  /** The next run of the logic needs the decoder. The shutdown is told also when a broken player doesn't let it go. */
  private releaseForShutdown(): void {
    const { id, type } = this.inputs.media ?? {};
    transitionLog.info('OTA Shutdown detected - releasing decoder', { id, type });
    this.health.stop();
    this.loader.forgetHeld();
    this.loader.rest(null);
    const tell = () => this.surroundings.onDecoderReleased();
    this.player.replace(null).then(() => {
      tell();
      transitionLog.info('FIX-ML-073: Decoder release signaled to store');
    }, tell);
    transitionLog.info('Player stopped for OTA shutdown');
  }
}
