import { createVideoPlayer } from 'expo-video';

import { NamedEvents } from '../NamedEvents';
import type { VideoEvents, VideoPlayer, VideoPlayers, VideoStatus } from '../players';
import { answerOf } from './answerOf';

type Options = NonNullable<Parameters<VideoPlayers['create']>[0]>;

export class AndroidVideoPlayer implements VideoPlayer {
  /** For the view that shows it. */
  readonly native;
  private readonly events = new NamedEvents<VideoEvents>();
  /** Whether the newest source has been loaded. */
  private isLoaded = false;
  /** Whether its view has painted the newest source, of which it tells once. */
  private isPainted = false;

  constructor({ source, buffering }: Options) {
    this.native = createVideoPlayer(source ?? null);
    this.native.timeUpdateEventInterval = 0;
    // Else the next film with sound would pause the radio, and another app's sound the film.
    this.native.audioMixingMode = 'mixWithOthers';
    if (buffering) {
      this.native.bufferOptions = {
        preferredForwardBufferDuration: buffering.forwardSeconds,
        minBufferForPlayback: buffering.minSecondsBeforePlayback,
        maxBufferBytes: buffering.maxBytes,
        prioritizeTimeOverSizeThreshold: false,
      };
    }
    this.native.addListener('playToEnd', () => {
      // The platform also reaches the "end" of nothing: when a player is made, and when its source is taken away.
      if (this.isLoaded) this.tell('end', undefined);
    });
    this.native.addListener('playingChange', ({ isPlaying }) => {
      this.tell('playing', { isPlaying });
      if (isPlaying && this.isPainted) this.tell('picture', undefined);
    });
    this.native.addListener('statusChange', ({ status, error }) =>
      this.tell('status', { status, ...(error && { error }) }),
    );
    this.native.addListener('sourceLoad', ({ duration, availableVideoTracks }) => {
      this.isLoaded = true;
      this.tell('sourceLoaded', { duration: knownDuration(duration), videoTracks: availableVideoTracks });
    });
  }

  /** The platform carries replacements out in the order of the calls, so the newest wins. */
  replace(source: string | null): Promise<void> {
    this.isLoaded = false;
    this.isPainted = false;
    return answerOf('replace', this.native.replaceAsync(source));
  }

  /** For its view. */
  readonly onFirstFrame = (): void => {
    this.isPainted = true;
    if (this.native.playing) this.tell('picture', undefined);
  };

  play(): void {
    this.native.play();
  }

  pause(): void {
    this.native.pause();
  }

  release(): void {
    this.events.clear();
    this.native.release();
  }

  get position(): number {
    return this.native.currentTime;
  }
  set position(seconds: number) {
    this.native.currentTime = seconds;
  }

  get loop(): boolean {
    return this.native.loop;
  }
  set loop(loop: boolean) {
    this.native.loop = loop;
  }

  get volume(): number {
    return this.native.volume;
  }
  set volume(volume: number) {
    this.native.volume = volume;
  }

  get muted(): boolean {
    return this.native.muted;
  }
  set muted(muted: boolean) {
    this.native.muted = muted;
  }

  get duration(): number {
    return knownDuration(this.native.duration);
  }

  get status(): VideoStatus {
    return this.native.status;
  }

  get isPlaying(): boolean {
    return this.native.playing;
  }

  on<E extends keyof VideoEvents>(event: E, listener: (payload: VideoEvents[E]) => void): () => void {
    return this.events.on(event, listener);
  }

  /** Never inside the call that causes the event. */
  private tell<E extends keyof VideoEvents>(event: E, payload: VideoEvents[E]): void {
    queueMicrotask(() => this.events.emit(event, payload));
  }
}

/** The platform gives a huge negative number while it doesn't know. */
const knownDuration = (seconds: number) => Math.max(0, seconds);

export const androidVideoPlayers: VideoPlayers = {
  create: (options = {}) => new AndroidVideoPlayer(options),
};
