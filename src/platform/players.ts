export interface VideoBuffering {
  forwardSeconds: number;
  minSecondsBeforePlayback: number;
  maxBytes: number;
}

export type VideoStatus = 'idle' | 'loading' | 'readyToPlay' | 'error';

interface VideoTrack {
  isSupported: boolean;
}

export interface VideoEvents {
  end: undefined;
  /** An error's message keeps the platform's own decoder names, such as "mediacodec". */
  status: { status: VideoStatus; error?: { message: string } };
  playing: { isPlaying: boolean };
  /** What plays can be seen. It comes after `playing`, and not from every player. */
  picture: undefined;
  /** `duration` as below. */
  sourceLoaded: { duration: number; videoTracks: readonly VideoTrack[] };
}

/**
 * A video player. Its events arrive after the call that caused them has returned, and when sources are replaced
 * quickly the newest one wins.
 */
export interface VideoPlayer {
  /** Replacing by null frees the hardware decoder. A player that was told to play goes on with the new source. */
  replace(source: string | null): Promise<void>;
  play(): void;
  pause(): void;
  release(): void;
  /** In seconds. */
  position: number;
  loop: boolean;
  /** 0 to 1. */
  volume: number;
  muted: boolean;
  /** In seconds; 0 while unknown. */
  readonly duration: number;
  readonly status: VideoStatus;
  readonly isPlaying: boolean;
  on<E extends keyof VideoEvents>(event: E, listener: (payload: VideoEvents[E]) => void): () => void;
}

/** Whatever they play sounds together: no player takes the sound from another, or lowers it. */
export interface VideoPlayers {
  create(options?: { source?: string; buffering?: VideoBuffering }): VideoPlayer;
}

/** A film player with nothing to see is a player of sound. */
export type AudioPlayer = Pick<
  VideoPlayer,
  'play' | 'release' | 'volume' | 'isPlaying' | 'duration' | 'position' | 'on'
>;

export interface AudioPlayers {
  create(source: string): AudioPlayer;
}

export interface Images {
  clearMemoryCache(): Promise<void>;
}

/** Still pictures out of local videos. */
export interface VideoFrames {
  /** The address of a JPEG that is the caller's from then on, or null when the video has no such frame. */
  frame(file: string, atMs: number, quality: number): Promise<string | null>;
}
