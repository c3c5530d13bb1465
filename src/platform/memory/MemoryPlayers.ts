import { NamedEvents } from '../NamedEvents';
import type {
  AudioPlayers,
  Images,
  VideoEvents,
  VideoFrames,
  VideoPlayer,
  VideoPlayers,
  VideoStatus,
} from '../players';
import { Breakable } from './Breakable';
import type { MemoryFiles } from './MemoryFiles';
import type { Power } from './Power';

type Options = Parameters<VideoPlayers['create']>[0];

/** A player that loads at once, and whose film a test moves along. `ModuleVideoPlayer` moves by itself. */
export class MemoryVideoPlayer implements VideoPlayer {
  source: string | null = null;
  isReleased = false;
  position = 0;
  loop = false;
  volume = 1;
  muted = false;
  duration = 0;
  status: VideoStatus = 'idle';
  isPlaying = false;
  /** False leaves new sources in status "loading" until the test calls `load` or `fail`. */
  loadsAtOnce = true;
  /** False for a film that can't be seen although it plays. */
  isVisible = true;
  /** A player that was told to play goes on whenever it can. */
  private isWanted = false;
  private readonly events = new NamedEvents<VideoEvents>();

  constructor(readonly options: Options = {}) {
    if (options.source !== undefined) void this.replace(options.source);
  }

  async replace(source: string | null): Promise<void> {
    this.source = source;
    this.position = 0;
    this.duration = 0;
    this.changeStatus(source === null ? 'idle' : 'loading');
    queueMicrotask(() => {
      if (this.loadsAtOnce && this.source === source && this.status === 'loading') this.load();
    });
  }

  play(): void {
    this.want(true);
  }

  pause(): void {
    this.want(false);
  }

  release(): void {
    this.isReleased = true;
    this.events.clear();
  }

  on<E extends keyof VideoEvents>(event: E, listener: (payload: VideoEvents[E]) => void): () => void {
    return this.events.on(event, listener);
  }

  load(duration = 10, isSupported = true): void {
    this.duration = duration;
    this.emit('sourceLoaded', { duration, videoTracks: [{ isSupported }] });
    this.changeStatus('readyToPlay');
  }

  fail(message: string): void {
    this.duration = 0;
    this.changeStatus('error', { message });
  }

  finish(): void {
    this.emit('end', undefined);
    if (this.loop) this.position = 0;
    else {
      this.position = this.duration;
      this.changeStatus('idle');
    }
  }

  /** The television does it a moment later. */
  private want(isWanted: boolean): void {
    queueMicrotask(() => {
      this.isWanted = isWanted;
      // Whoever wants an ended film again has set it back.
      if (isWanted && this.status === 'idle' && this.position < this.duration)
        this.changeStatus('readyToPlay');
      this.followStatus();
    });
  }

  private followStatus(): void {
    const isPlaying = this.isWanted && this.status === 'readyToPlay';
    if (this.isPlaying === isPlaying) return;
    this.isPlaying = isPlaying;
    this.emit('playing', { isPlaying });
    if (isPlaying && this.isVisible) this.emit('picture', undefined);
  }

  private changeStatus(status: VideoStatus, error?: { message: string }): void {
    if (this.status === status) return;
    this.status = status;
    this.emit('status', { status, ...(error && { error }) });
    this.followStatus();
  }

  private emit<E extends keyof VideoEvents>(event: E, payload: VideoEvents[E]): void {
    queueMicrotask(() => this.events.emit(event, payload));
  }
}

export class MemoryVideoPlayers implements VideoPlayers {
  /** Every player that was ever asked for, the oldest first. */
  readonly created: MemoryVideoPlayer[] = [];

  create(options?: Options): MemoryVideoPlayer {
    const player = new MemoryVideoPlayer(options);
    this.created.push(player);
    return player;
  }
}

export class MemoryAudioPlayers implements AudioPlayers {
  /** Every player that was ever asked for, the oldest first. */
  readonly created: MemoryVideoPlayer[] = [];

  create(source: string): MemoryVideoPlayer {
    const player = new MemoryVideoPlayer({ source });
    this.created.push(player);
    return player;
  }
}

export class MemoryImages implements Images {
  clearings = 0;

  async clearMemoryCache(): Promise<void> {
    this.clearings += 1;
  }
}

export class MemoryVideoFrames extends Breakable<'frame'> implements VideoFrames {
  /** The films of which somebody has wanted a picture. */
  readonly asked: string[] = [];

  constructor(
    power: Power,
    private readonly files: MemoryFiles,
  ) {
    super(power);
  }

  frame(file: string): Promise<string> {
    this.asked.push(file);
    return this.read('frame', file, () => {
      const picture = `${this.files.cacheDirectory}frame-${this.asked.length}.jpg`;
      this.files.put(picture, 'JPEG');
      return picture;
    });
  }
}
