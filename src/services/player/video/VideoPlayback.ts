import { guarded, guardedSync } from '../../../lib/guarded';
import { device, type KeyValueStore, type VideoPlayer, type VideoPlayers } from '../../../platform';
import { getDeviceCapability } from '../../device/deviceCapability';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import { type Sound, soundMix } from '../../sound/SoundMix';
import { subscribeAppLifecycle } from '../../supervision/appLifecycle';
import type { Patient, Rescue } from '../rescue/FilmRescue';
import type { Showing } from '../Showing';
import { PlayerHealthCheck } from './PlayerHealthCheck';
import { VideoEventListeners } from './VideoEventListeners';
import { VideoLoader } from './VideoLoader';

const log = getLogger('video-renderer');
const transitionLog = getLogger('media-transition');

export interface VideoInputs {
  /** What the screen shows, which may be no video. */
  media: Media | null;
  source: string | null;
  /** The video to be made ready while something else is shown. */
  preload: Media | null;
  isSingleVideo: boolean;
  /** Something else has the screen: nothing plays, and nothing is held against the player. */
  isHeld: boolean;
  /** The same for films while an update needs the line. */
  isOTADownloading: boolean;
  isShuttingDown: boolean;
  /** What isn't seen yet gets ready with the decoder, of which many devices have one. The last picture stays. */
  isDecoderLent: boolean;
}

export interface VideoSurroundings {
  /** A video can be seen. */
  onPicture(): void;
  onPositionAdvance(): void;
  /** A shutdown waits for the hardware decoder. */
  onDecoderReleased(): void;
}

interface Services {
  players: VideoPlayers;
  storage: KeyValueStore;
  sound: Sound;
}

export const AT_REST: VideoInputs = {
  media: null,
  source: null,
  preload: null,
  isSingleVideo: false,
  isHeld: false,
  isOTADownloading: false,
  isShuttingDown: false,
  isDecoderLent: false,
};

const isPaused = ({ isHeld, isOTADownloading }: VideoInputs): boolean => isHeld || isOTADownloading;

/** The one player of all videos of a playlist, with everything that keeps it playing. */
export class VideoPlayback implements Patient {
  readonly player: VideoPlayer;
  private inputs = AT_REST;
  /** The number of the showing that the inputs belong to. */
  private shown: number | null = null;
  private readonly loader: VideoLoader;
  private readonly events: VideoEventListeners;
  private readonly health: PlayerHealthCheck;
  private readonly leave: readonly (() => void)[];

  constructor(
    private readonly showing: Showing,
    rescue: Rescue,
    private readonly surroundings: VideoSurroundings,
    {
      players = device.videoPlayers,
      storage = device.storage,
      sound = soundMix.soundOf('playlist'),
    }: Partial<Services> = {},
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
    this.leave = [
      sound((gain) => Object.assign(this.player, gain)),
      subscribeAppLifecycle(({ phase }) => {
        if (phase === 'foreground') this.goOn();
      }),
    ];
    rescue.takeOver(this);
    const common = {
      player: this.player,
      showing,
      isHeld: () => isPaused(this.inputs),
    };
    this.health = new PlayerHealthCheck({
      getPlayerPosition: () => this.player.position,
      loadingForMs: () => this.loader.loadingForMs,
      onStill: (reason, position) => rescue.onStill(reason, position),
      onMoved: (position) => {
        rescue.onMoved(position);
        surroundings.onPositionAdvance();
      },
    });
    this.events = new VideoEventListeners({
      ...common,
      health: this.health,
      rescue,
      video: () => this.video,
      isSingleVideo: () => this.inputs.isSingleVideo,
      onReleased: () => this.loader.forgetHeld(),
      onPicture: () => surroundings.onPicture(),
    });
    this.loader = new VideoLoader({
      ...common,
      storage,
      isReleased: () => this.inputs.isShuttingDown || this.inputs.isDecoderLent,
      releaseDecoderBeforeLoad: capability.releaseDecoderBeforeVideoLoad,
      onLoaded: () => this.health.reportVideoLoaded(),
      onPlaysAlready: () => this.events.catchUp(),
      onFailed: (reason, facts) => rescue.onLoadFailed(reason, facts),
    });
  }

  get source(): string | null {
    return this.inputs.source;
  }

  /** Takes up whatever has changed on the screen; what hasn't plays on untouched. */
  update(next: VideoInputs): void {
    const before = this.inputs;
    this.inputs = next;
    const changed = (...names: (keyof VideoInputs)[]) => names.some((name) => next[name] !== before[name]);
    const isNewShowing = this.shown !== this.showing.number;
    this.shown = this.showing.number;

    if (isNewShowing) {
      // Begun anew before its end: it may have lost its decoder.
      if (next.media?.id === before.media?.id && !this.events.hasPlayedOut) this.loader.forgetHeld();
      this.events.reset();
    }
    if (next.isShuttingDown) {
      if (!before.isShuttingDown) this.releaseForShutdown();
      return;
    }
    if (next.isDecoderLent) {
      if (!before.isDecoderLent)
        void guarded(log.debug, 'Falha ao liberar decoder', () => this.releaseDecoder());
      return;
    }
    const wasPaused = isPaused(before) || before.isShuttingDown || before.isDecoderLent;
    if (isPaused(next) || !this.video) this.health.stop();
    else if (isNewShowing || wasPaused) this.watch();
    if (isPaused(next) !== isPaused(before)) this.changeHold(before);

    const isToBeShown =
      changed('source', 'isSingleVideo', 'isShuttingDown', 'isDecoderLent') ||
      (next.isSingleVideo && changed('media'));
    if (isNewShowing || isToBeShown || (changed('preload') && !this.video)) this.show();
  }

  async loadAgain(label: string): Promise<boolean> {
    const media = this.video;
    const { source, isSingleVideo } = this.inputs;
    if (!media || !(await this.loader.loadAgain({ media, source, isSingleVideo }, label))) return false;
    this.events.reset();
    this.watch();
    guardedSync(log.warn, 'Falha ao iniciar vídeo', () => {
      this.player.position = 0;
      this.events.catchUp();
      if (!isPaused(this.inputs)) this.player.play();
    });
    return true;
  }

  dispose(): void {
    for (const leave of this.leave) leave();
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
    const { source, isSingleVideo, preload } = this.inputs;
    const media = this.video;
    if (!media) {
      this.loader.rest(preload);
      return;
    }
    this.player.loop = isSingleVideo;
    // One that is over waits for what follows it.
    if (!this.showing.hasEnded) this.loader.show({ media, source, isSingleVideo });
  }

  /** A video that was paused goes on from where it stood, or starts now. */
  private watch(): void {
    const { hasStarted } = this.events;
    this.health.watch({ hasStarted });
    if (!hasStarted && this.loader.isReady) this.health.reportVideoLoaded();
  }

  /** The system stops a film as soon as anything lies in front of it, also for so short a time that nothing is held. */
  private goOn(): void {
    if (!this.video || isPaused(this.inputs) || !this.events.hasStarted || this.showing.hasEnded) return;
    guardedSync(log.debug, 'Falha ao retomar vídeo', () => this.player.play());
  }

  private changeHold(before: VideoInputs): void {
    if (!this.video) return;
    if (isPaused(this.inputs)) {
      log.debug(`Pausing player: ${this.inputs.isHeld ? 'App in background' : 'OTA download'}`);
      guardedSync(log.debug, 'Falha ao pausar vídeo', () => this.player.pause());
      return;
    }
    if (before.isOTADownloading) log.info('Health check reset after OTA download ended');
    if (before.isHeld) log.info('FIX-BG-PAUSE-2026: Health check reset (foreground return)');
    log.debug('Resuming player: no USB/OTA/background block');
    guardedSync(log.debug, 'Falha ao retomar vídeo', () => this.player.play());
    // Its proof of play was closed when the hold began.
    if (this.events.hasStarted) this.showing.start();
  }

  /** The next run of the logic needs the decoder. The shutdown is told also when a broken player doesn't let it go. */
  private releaseForShutdown(): void {
    const { id, type } = this.inputs.media ?? {};
    transitionLog.info('OTA Shutdown detected - releasing decoder', { id, type });
    const tell = () => this.surroundings.onDecoderReleased();
    this.releaseDecoder().then(() => {
      tell();
      transitionLog.info('FIX-ML-073: Decoder release signaled to store');
    }, tell);
    transitionLog.info('Player stopped for OTA shutdown');
  }

  /** When the decoder is back, the video begins anew. */
  private releaseDecoder(): Promise<void> {
    this.health.stop();
    this.events.reset();
    this.loader.forgetHeld();
    this.loader.rest(null);
    return this.player.replace(null);
  }
}
