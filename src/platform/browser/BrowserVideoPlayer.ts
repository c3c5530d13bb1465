import type { ApplicationState } from '../application';
import { NamedEvents } from '../NamedEvents';
import type { VideoEvents, VideoPlayer, VideoPlayers, VideoStatus } from '../players';
import { pageAddress } from './addresses';

const FILL = { position: 'absolute', width: '100%', height: '100%', objectFit: 'contain' };

/** A busy browser tells of a film's first frame long before that is on the screen, and of this one only after it. */
const PAINTED_FRAME = 3;

/** A `<video>` element as the player sees it. The browser drops the events of a source that was replaced. */
export class BrowserVideoPlayer implements VideoPlayer {
  /** For the view that shows it. */
  readonly view = document.createElement('div');
  status: VideoStatus = 'idle';
  isPlaying = false;
  private element = this.makeElement();
  /** Shows the last frame of the film before, until the next one has drawn something. */
  private before: HTMLVideoElement | HTMLCanvasElement | null = null;
  private shouldPlay = false;
  private isMuted = false;
  /** The browser refuses sound. */
  private isSilenced = false;
  private readonly events = new NamedEvents<VideoEvents>();
  private readonly leave: () => void;

  constructor(application: ApplicationState, source: string | null = null) {
    this.view.append(this.element);
    // As on a television: what can be seen stops when something lies in front of it, and doesn't go on by itself.
    this.leave = application.subscribe((state) => {
      if (state !== 'active' && this.view.isConnected && this.isPlaying) this.pause();
    });
    if (source !== null) void this.replace(source);
  }

  async replace(source: string | null): Promise<void> {
    const isSeen = this.view.checkVisibility({ opacityProperty: true });
    // Behind a picture, nobody would miss it.
    if (!isSeen) this.forgetBefore();
    const keepsFrame = isSeen && hasFrame(this.element);
    if (source === null) {
      if (keepsFrame) this.copyLastFrame();
      empty(this.element);
      return;
    }
    if (keepsFrame) this.leaveElement();
    this.element.src = pageAddress(source);
    this.forgetBeforeWhenPainted();
    // A new source pauses the element.
    if (this.shouldPlay) this.play();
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
    this.leave();
    this.events.clear();
    this.pause();
    this.forgetBefore();
    empty(this.element);
    this.view.remove();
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
    this.changeSound({ volume });
  }

  get muted(): boolean {
    return this.isMuted;
  }
  set muted(muted: boolean) {
    this.isMuted = muted;
    this.applyMute();
  }

  get duration(): number {
    return Number.isFinite(this.element.duration) ? this.element.duration : 0;
  }

  on<E extends keyof VideoEvents>(event: E, listener: (payload: VideoEvents[E]) => void): () => void {
    return this.events.on(event, listener);
  }

  private makeElement(): HTMLVideoElement {
    const element = document.createElement('video');
    Object.assign(element, { preload: 'auto', playsInline: true });
    Object.assign(element.style, FILL);
    this.listenTo(element);
    return element;
  }

  /** The next film gets an element of its own, in front of this one: a copy of the frame would hold it up. */
  private leaveElement(): void {
    this.forgetBefore();
    const { element } = this;
    const { loop, volume, muted } = element;
    element.pause();
    this.before = element;
    this.element = Object.assign(this.makeElement(), { loop, volume, muted });
    this.view.append(this.element);
    queueMicrotask(() => this.changePlaying(false));
  }

  /** For when the decoder has to go. */
  private copyLastFrame(): void {
    this.forgetBefore();
    const { videoWidth: width, videoHeight: height } = this.element;
    this.before = Object.assign(document.createElement('canvas'), { width, height });
    Object.assign(this.before.style, FILL);
    this.before.getContext('2d')?.drawImage(this.element, 0, 0);
    this.view.prepend(this.before);
  }

  private forgetBeforeWhenPainted(): void {
    const { element, before } = this;
    if (!before) return;
    let frames = 0;
    const count = () => {
      if (this.before !== before) return;
      frames += 1;
      if (frames < PAINTED_FRAME) element.requestVideoFrameCallback(count);
      else this.forgetBefore();
    };
    element.requestVideoFrameCallback(count);
  }

  private forgetBefore(): void {
    if (this.before instanceof HTMLVideoElement) empty(this.before);
    this.before?.remove();
    this.before = null;
  }

  private listenTo(element: HTMLVideoElement): void {
    const on = (event: keyof HTMLMediaElementEventMap, react: () => void) =>
      element.addEventListener(event, () => {
        if (element === this.element) react();
      });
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
    on('loadedmetadata', () => {
      const videoTracks = element.videoWidth > 0 ? [{ isSupported: true }] : [];
      this.events.emit('sourceLoaded', { duration: this.duration, videoTracks });
    });
    on('playing', () => {
      this.changePlaying(true);
      element.requestVideoFrameCallback(() => {
        if (element === this.element) this.events.emit('picture', undefined);
      });
    });
    on('pause', () => this.changePlaying(false));
    on('ended', () => this.events.emit('end', undefined));
    on('error', () => {
      this.status = 'error';
      this.events.emit('status', {
        status: 'error',
        error: { message: element.error?.message ?? 'Unknown error' },
      });
    });
  }

  /** Browsers refuse sound until somebody has touched the page. */
  private playSilently(): void {
    this.isSilenced = true;
    this.applyMute();
    this.play();
    const restoreSound = () => {
      this.isSilenced = false;
      this.applyMute();
    };
    document.addEventListener('pointerdown', restoreSound, { once: true });
    document.addEventListener('keydown', restoreSound, { once: true });
  }

  private applyMute(): void {
    this.changeSound({ muted: this.isMuted || this.isSilenced });
  }

  private changeSound(sound: Partial<Pick<HTMLVideoElement, 'muted' | 'volume'>>): void {
    const { element } = this;
    const wasPaused = element.paused;
    Object.assign(element, sound);
    // The browser stops a silent film that gets a sound which it refuses.
    if (element.paused && !wasPaused) this.play();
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

/** Loading nothing frees the decoder. */
function empty(element: HTMLVideoElement): void {
  element.removeAttribute('src');
  element.load();
}

const hasFrame = ({ readyState }: HTMLVideoElement) => readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;

export const browserVideoPlayers = (application: ApplicationState): VideoPlayers => ({
  create: ({ source } = {}) => new BrowserVideoPlayer(application, source),
});
