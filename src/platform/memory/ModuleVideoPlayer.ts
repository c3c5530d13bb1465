import { uptimeMs } from '../../lib/Stopwatch';
import type { VideoStatus } from '../players';
import type { ModulePlayer } from '../android/VideoPlayerAdapter';
import type { MainThread } from './MainThread';
import type { Thread } from './Thread';

const LOADING_MS = 200;
const SEEKING_MS = 20;
/** A decoder is let go of on a thread of its own, for which only the end of a player waits. */
const RELEASING_MS = 300;
/** For how long a film that can't be played to its end goes well. */
const GOOD_S = 1;

/**
 * What can be wrong with a film: it can't be decoded, only its sound can, it stands still after a second, breaks off
 * after a second, or never says that it has ended.
 */
export type FilmTrouble = 'broken' | 'unseen' | 'stuck' | 'cut' | 'endless';

interface Film {
  source: string;
  /** In seconds. */
  duration: number;
  trouble: FilmTrouble | undefined;
}

type Listener = (payload: never) => void;

/** "ended" is also where a player without a film stands. */
type State = 'idle' | 'buffering' | 'ready' | 'ended';

/**
 * The module's player on a television, by the test's clock. Its properties and its events tell what its thread has come
 * to, a moment after it was asked for.
 */
export class ModuleVideoPlayer implements ModulePlayer {
  audioMixingMode: ModulePlayer['audioMixingMode'] = 'auto';
  bufferOptions = {};
  timeUpdateEventInterval = 0;
  playing = false;
  status: VideoStatus = 'idle';
  duration = 0;
  film: Film | null = null;
  holdsDecoder = false;
  /** The film whose last picture its view keeps, whatever has become of its decoder. */
  painted: string | null = null;
  /** For the view that shows it. */
  onFirstFrame: () => void = () => undefined;
  private state: State = 'idle';
  private isWanted = false;
  private loops = false;
  private isReleased = false;
  private shownVolume = 1;
  private realVolume = 1;
  private playedS = 0;
  /** In uptime, while it plays. */
  private since = 0;
  private stopWaiting: () => void = () => undefined;
  private readonly listeners: [name: string, listener: Listener][] = [];

  constructor(
    source: string | null,
    private readonly thread: MainThread,
    private readonly open: (source: string) => Film,
    private readonly onRelease: () => void,
    private readonly modules?: Thread,
    private readonly isDecoderFree = () => true,
  ) {
    thread.post(() => this.prepare(source));
  }

  readonly addListener: ModulePlayer['addListener'] = (name, listener) => {
    const entry: [string, Listener] = [name, listener];
    this.listeners.push(entry);
    return { remove: () => void this.listeners.splice(this.listeners.indexOf(entry), 1) };
  };

  /** The only wish that waits for the calls of other modules first. */
  async replaceAsync(source: unknown): Promise<void> {
    await this.modules?.run(() => undefined);
    return new Promise((resolve) =>
      this.ask(() => {
        this.prepare(typeof source === 'string' ? source : null);
        resolve();
      }),
    );
  }

  play(): void {
    this.ask(() => this.want(true));
  }

  pause(): void {
    this.ask(() => this.want(false));
  }

  /** Nobody can see it any more. One that still loads won't play then, either. */
  leaveScreen(): void {
    this.want(false);
  }

  release(): void {
    this.ask(() => this.stop());
    this.listeners.length = 0;
    this.isReleased = true;
    this.onRelease();
  }

  get currentTime(): number {
    this.awaitThread();
    return this.position;
  }
  set currentTime(seconds: number) {
    this.ask(() => this.seek(seconds));
  }

  get loop(): boolean {
    this.awaitThread();
    return this.loops;
  }
  set loop(loop: boolean) {
    this.ask(() => (this.loops = loop));
  }

  get volume(): number {
    return this.shownVolume;
  }
  /** What the player reports back counts like a wish of the logic. */
  set volume(volume: number) {
    if (volume === this.shownVolume) return;
    this.shownVolume = volume;
    this.ask(() => {
      if (volume === this.realVolume) return;
      this.realVolume = volume;
      this.volume = volume;
    });
  }

  /** What can be heard in the shop. */
  get heardVolume(): number {
    return this.playing ? this.realVolume : 0;
  }

  /** In seconds, without waiting for the thread. */
  get position(): number {
    const playedS = this.playedS + (this.playing ? (uptimeMs() - this.since) / 1000 : 0);
    const { duration = 0, trouble } = this.film ?? {};
    return Math.min(playedS, trouble === 'stuck' ? GOOD_S : duration);
  }

  private want(isWanted: boolean): void {
    this.isWanted = isWanted;
    this.followState();
  }

  private ask(task: () => void): void {
    if (this.isReleased) throw new Error('Unable to find the native shared object');
    this.thread.post(task);
  }

  private awaitThread(): void {
    if (this.isReleased) throw new Error('Unable to find the native shared object');
    this.thread.await();
  }

  private prepare(source: string | null): void {
    this.stop();
    this.film = source === null ? null : this.open(source);
    this.playedS = 0;
    this.duration = 0;
    // One that is emptied is stopped first, and tells of that, too.
    if (!this.film && this.state !== 'idle') this.enter('idle');
    this.enter(this.film ? 'buffering' : 'ended');
    if (this.film) this.stopWaiting = this.thread.after(LOADING_MS, () => this.load());
    else this.thread.after(RELEASING_MS, () => (this.holdsDecoder = this.film !== null && this.holdsDecoder));
  }

  private load(): void {
    const { film } = this;
    if (!film) return;
    if (film.trouble === 'broken' || !this.isDecoderFree()) {
      this.fail('Decoder init failed: c2.android.avc');
      return;
    }
    const isSupported = film.trouble !== 'unseen';
    this.duration = film.duration;
    this.emit('sourceLoad', { duration: film.duration, availableVideoTracks: [{ isSupported }] });
    this.enter('ready');
    this.holdsDecoder = isSupported;
    if (!isSupported) return;
    this.painted = film.source;
    queueMicrotask(this.onFirstFrame);
  }

  private seek(seconds: number): void {
    if (!this.film || this.state === 'idle') return;
    if (this.state !== 'buffering') {
      this.enter('buffering');
      this.stopWaiting = this.thread.after(SEEKING_MS, () => this.enter('ready'));
    }
    this.playedS = seconds;
  }

  private awaitEnd(): void {
    const { film } = this;
    if (film?.trouble === 'stuck' || film?.trouble === 'endless') return;
    const end = film?.trouble === 'cut' ? GOOD_S : this.duration;
    this.stopWaiting = this.thread.after((end - this.position) * 1000, () => this.end());
  }

  private end(): void {
    if (this.film?.trouble === 'cut') {
      this.fail('AudioTrack write failed: -6');
      return;
    }
    if (this.loops) {
      this.playedS = 0;
      this.since = uptimeMs();
      this.emit('playToEnd', undefined);
      this.awaitEnd();
    } else this.enter('ended');
  }

  private fail(message: string): void {
    this.stop();
    this.holdsDecoder = false;
    this.duration = 0;
    this.state = 'idle';
    this.changeStatus('error', { message: `A playback exception has occurred: ${message}` });
    this.followState();
  }

  private enter(state: State): void {
    this.state = state;
    if (state === 'ended') this.emit('playToEnd', undefined);
    this.changeStatus(state === 'buffering' ? 'loading' : state === 'ready' ? 'readyToPlay' : 'idle');
    this.followState();
  }

  private changeStatus(status: VideoStatus, error?: { message: string }): void {
    const oldStatus = this.status;
    this.status = status;
    if (status !== oldStatus) this.emit('statusChange', { status, oldStatus, error });
  }

  /** It plays whenever it can and was told to, also a film that came after the order. */
  private followState(): void {
    const isPlaying = this.state === 'ready' && this.isWanted;
    if (isPlaying === this.playing) return;
    if (!isPlaying) this.stop();
    this.playing = isPlaying;
    this.since = uptimeMs();
    if (isPlaying) this.awaitEnd();
    this.emit('playingChange', { isPlaying });
  }

  /** Time stands still from here on. */
  private stop(): void {
    this.stopWaiting();
    this.playedS = this.position;
    this.since = uptimeMs();
  }

  /** The logic hears of it as soon as it is at leisure. */
  private emit(name: string, payload: unknown): void {
    for (const [wanted, listener] of [...this.listeners]) {
      if (wanted === name) queueMicrotask(() => listener(payload as never));
    }
  }
}
