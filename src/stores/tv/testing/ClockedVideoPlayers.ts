import type { VideoPlayer, VideoPlayers } from '../../../platform';
import { VideoPlayerAdapter } from '../../../platform/android/VideoPlayerAdapter';
import { MainThread } from '../../../platform/memory/MainThread';
import { type FilmTrouble, ModuleVideoPlayer } from '../../../platform/memory/ModuleVideoPlayer';
import type { Thread } from '../../../platform/memory/Thread';

export type { FilmTrouble } from '../../../platform/memory/ModuleVideoPlayer';

/** Players whose films take their time, by the test's clock: the television's own, on a module that behaves like its. */
export class ClockedVideoPlayers implements VideoPlayers {
  /** In seconds, whatever the film. */
  duration = 60;
  /** By a part of the film's address. */
  readonly troubles = new Map<string, FilmTrouble>();
  /** Those that nobody has released. */
  readonly open = new Set<ModuleVideoPlayer>();
  thread = new MainThread();
  /** The device's shared one. */
  modules?: Thread;

  constructor(
    /** Many televisions have no second one for films. Sound needs none. */
    private readonly decoders = 1,
  ) {}

  /** The films that run. */
  get playing(): string[] {
    return [...this.open].flatMap(({ playing, film }) => (playing && film ? [film.source] : []));
  }

  /** The films of which a picture stands on the screen, or behind what lies over it. */
  get painted(): string[] {
    return [...this.open].flatMap(({ painted }) => painted ?? []);
  }

  create({ source = null }: { source?: string | null } = {}): VideoPlayer {
    const player: ModuleVideoPlayer = new ModuleVideoPlayer(
      source,
      this.thread,
      (address) => ({ source: address, duration: this.duration, trouble: this.troubleOf(address) }),
      () => this.open.delete(player),
      this.modules,
      () => [...this.open].filter((each) => each !== player && each.holdsDecoder).length < this.decoders,
    );
    this.open.add(player);
    const adapter = new VideoPlayerAdapter(player);
    player.onFirstFrame = adapter.onFirstFrame;
    return adapter;
  }

  troubleOf(source: string): FilmTrouble | undefined {
    for (const [part, trouble] of this.troubles) if (source.includes(part)) return trouble;
    return undefined;
  }

  /** Something lies in front of them: the module pauses those that have a view, and nobody sets them going again. */
  leaveScreen(): void {
    for (const player of this.open) player.leaveScreen();
  }

  switchOff(): void {
    this.open.clear();
    this.thread = new MainThread();
  }
}
