import { uptimeMs } from '../../../lib/Stopwatch';
import type { VideoEvents, VideoPlayer, VideoPlayers, VideoStatus } from '../../../platform';
import { NamedEvents } from '../../../platform/NamedEvents';

const LOADING_MS = 200;

/** What can be wrong with a film: it can't be decoded, stands still after a second, or never says that it has ended. */
export type FilmTrouble = 'broken' | 'stuck' | 'endless';

/** Players whose films take their time, by the test's clock. */
export class ClockedVideoPlayers implements VideoPlayers {
  /** In seconds, whatever the film. */
  duration = 60;
  /** By a part of the film's address. */
  readonly troubles = new Map<string, FilmTrouble>();
  /** Those that hold a decoder. */
  readonly open = new Set<ClockedVideoPlayer>();

  /** The films that run. */
  get playing(): string[] {
    return [...this.open].flatMap(({ isPlaying, film }) => (isPlaying && film !== null ? [film] : []));
  }

  create({ source }: { source?: string } = {}): VideoPlayer {
    const player = new ClockedVideoPlayer(this);
    if (source !== undefined) void player.replace(source);
    this.open.add(player);
    return player;
  }

  troubleOf(source: string): FilmTrouble | undefined {
    for (const [part, trouble] of this.troubles) if (source.includes(part)) return trouble;
    return undefined;
  }
}

class ClockedVideoPlayer implements VideoPlayer {
  loop = false;
  volume = 1;
  muted = false;
  status: VideoStatus = 'idle';
  isPlaying = false;
  duration = 0;
  film: string | null = null;
  private shouldPlay = false;
  private playedS = 0;
  /** In uptime, while it plays. */
  private since = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly events = new NamedEvents<VideoEvents>();

  constructor(private readonly players: ClockedVideoPlayers) {}

  get position(): number {
    const playedS = this.playedS + (this.isPlaying ? (uptimeMs() - this.since) / 1000 : 0);
    const end = this.trouble === 'stuck' ? Math.min(1, this.duration) : this.duration;
    return Math.min(playedS, end);
  }
  set position(seconds: number) {
    this.playedS = seconds;
    this.since = uptimeMs();
    if (this.isPlaying) this.awaitEnd();
  }

  async replace(source: string | null): Promise<void> {
    this.stop();
    this.film = source;
    this.playedS = 0;
    this.duration = 0;
    this.changeStatus(source === null ? 'idle' : 'loading');
    if (source !== null) this.timer = setTimeout(() => this.load(), LOADING_MS);
  }

  play(): void {
    this.shouldPlay = true;
    if (this.status !== 'readyToPlay' || this.isPlaying) return;
    this.since = uptimeMs();
    this.changePlaying(true);
    this.emit('picture', undefined);
    this.awaitEnd();
  }

  pause(): void {
    this.shouldPlay = false;
    this.stop();
  }

  release(): void {
    this.stop();
    this.events.clear();
    this.players.open.delete(this);
  }

  on<E extends keyof VideoEvents>(event: E, listener: (payload: VideoEvents[E]) => void): () => void {
    return this.events.on(event, listener);
  }

  private get trouble(): FilmTrouble | undefined {
    return this.film === null ? undefined : this.players.troubleOf(this.film);
  }

  private load(): void {
    if (this.trouble === 'broken') {
      this.status = 'error';
      this.emit('status', { status: 'error', error: { message: 'Decoder init failed: c2.android.avc' } });
      return;
    }
    this.duration = this.players.duration;
    this.emit('sourceLoaded', { duration: this.duration, videoTracks: [{ isSupported: true }] });
    this.changeStatus('readyToPlay');
    if (this.shouldPlay) this.play();
  }

  private awaitEnd(): void {
    clearTimeout(this.timer);
    if (this.trouble) return;
    this.timer = setTimeout(() => this.end(), (this.duration - this.position) * 1000);
  }

  private end(): void {
    this.emit('end', undefined);
    if (this.loop) this.position = 0;
    else {
      this.shouldPlay = false;
      this.stop();
    }
  }

  private stop(): void {
    clearTimeout(this.timer);
    this.playedS = this.position;
    this.changePlaying(false);
  }

  private changePlaying(isPlaying: boolean): void {
    if (this.isPlaying === isPlaying) return;
    this.isPlaying = isPlaying;
    this.emit('playing', { isPlaying });
  }

  private changeStatus(status: VideoStatus): void {
    if (this.status === status) return;
    this.status = status;
    this.emit('status', { status });
  }

  /** As on a television, events come after the call that caused them has returned. */
  private emit<E extends keyof VideoEvents>(event: E, payload: VideoEvents[E]): void {
    queueMicrotask(() => this.events.emit(event, payload));
  }
}
