import { NamedEvents } from '../NamedEvents';
import type { VideoEvents, VideoPlayer, VideoPlayers, VideoStatus } from '../players';
import { pageAddress } from './addresses';

/** A `<video>` element as the player sees it. The browser drops the events of a source that was replaced. */
export class BrowserVideoPlayer implements VideoPlayer {
  /** For the view that shows it. */
  readonly element = document.createElement('video');
  /** Stands behind the element, which is empty until the browser has drawn the first frame of a new source. */
  readonly lastFrame = document.createElement('canvas');
  status: VideoStatus = 'idle';
  isPlaying = false;
  private shouldPlay = false;
  private readonly events = new NamedEvents<VideoEvents>();

  constructor(source: string | null = null) {
    this.element.preload = 'auto';
    this.element.playsInline = true;
    this.listenToElement();
    void this.replace(source);
  }

  async replace(source: string | null): Promise<void> {
    this.keepLastFrame();
    if (source !== null) {
      this.element.src = pageAddress(source);
      // A new source pauses the element.
      if (this.shouldPlay) this.play();
      return;
    }
    // Loading nothing frees the decoder.
    this.element.removeAttribute('src');
    this.element.load();
  }

  play(): void {
    this.shouldPlay = true;
    this.element.play().catch((error: unknown) => {
      // Every other reason has an event of its own, or was asked for: a pause or a new source.
      const isRefused = error instanceof DOMException && error.name === 'NotAllowedError';
      if (isRefused && !this.element.muted) this.playSilently();
    });
  }

  pause(): void {
    this.shouldPlay = false;
    this.element.pause();
  }

  release(): void {
    this.events.clear();
    this.pause();
    void this.replace(null);
    this.element.remove();
    this.lastFrame.remove();
  }

  get position(): number {
    return this.element.currentTime;
  }
  set position(seconds: number) {
    this.element.currentTime = seconds;
  }

  get loop(): boolean {
    return this.element.loop;
  }
  set loop(loop: boolean) {
    this.element.loop = loop;
  }

  get volume(): number {
    return this.element.volume;
  }
  set volume(volume: number) {
    this.element.volume = volume;
  }

  get muted(): boolean {
    return this.element.muted;
  }
  set muted(muted: boolean) {
    this.element.muted = muted;
  }

  get duration(): number {
    return Number.isFinite(this.element.duration) ? this.element.duration : 0;
  }

  on<E extends keyof VideoEvents>(event: E, listener: (payload: VideoEvents[E]) => void): () => void {
    return this.events.on(event, listener);
  }

  private listenToElement(): void {
    const on = (event: keyof HTMLMediaElementEventMap, react: () => void) =>
      this.element.addEventListener(event, react);
    on('emptied', () => {
      this.changePlaying(false);
      this.changeStatus('idle');
    });
    on('loadstart', () => this.changeStatus('loading'));
    on('waiting', () => {
      this.changePlaying(false);
      this.changeStatus('loading');
    });
    on('canplay', () => this.changeStatus('readyToPlay'));
    // Or a film after a picture would begin with the end of the one before.
    on('loadeddata', () => this.keepLastFrame());
    on('loadedmetadata', () => {
      const videoTracks = this.element.videoWidth > 0 ? [{ isSupported: true }] : [];
      this.events.emit('sourceLoaded', { duration: this.duration, videoTracks });
    });
    on('playing', () => {
      this.changePlaying(true);
      this.element.requestVideoFrameCallback(() => this.events.emit('picture', undefined));
    });
    on('pause', () => this.changePlaying(false));
    on('ended', () => this.events.emit('end', undefined));
    on('error', () => {
      this.status = 'error';
      this.events.emit('status', {
        status: 'error',
        error: { message: this.element.error?.message ?? 'Unknown error' },
      });
    });
  }

  private keepLastFrame(): void {
    const { videoWidth: width, videoHeight: height } = this.element;
    if (width === 0) return;
    Object.assign(this.lastFrame, { width, height });
    this.lastFrame.getContext('2d')?.drawImage(this.element, 0, 0);
  }

  /** Browsers refuse sound until somebody has touched the page. */
  private playSilently(): void {
    this.element.muted = true;
    this.play();
    const restoreSound = () => (this.element.muted = false);
    document.addEventListener('pointerdown', restoreSound, { once: true });
    document.addEventListener('keydown', restoreSound, { once: true });
  }

  private changePlaying(isPlaying: boolean): void {
    if (this.isPlaying === isPlaying) return;
    this.isPlaying = isPlaying;
    this.events.emit('playing', { isPlaying });
  }

  private changeStatus(status: VideoStatus): void {
    if (this.status === status) return;
    this.status = status;
    this.events.emit('status', { status });
  }
}

export const browserVideoPlayers: VideoPlayers = {
  create: ({ source } = {}) => new BrowserVideoPlayer(source),
};
