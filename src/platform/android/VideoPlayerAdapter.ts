import type { VideoPlayer as ExpoPlayer } from 'expo-video';

import { NamedEvents } from '../NamedEvents';
import type { VideoBuffering, VideoEvents, VideoPlayer, VideoStatus } from '../players';
import { answerOf } from './answerOf';

/** What is used of the module's player. */
export type ModulePlayer = Pick<
  ExpoPlayer,
  | 'addListener'
  | 'audioMixingMode'
  | 'bufferOptions'
  | 'currentTime'
  | 'duration'
  | 'loop'
  | 'pause'
  | 'play'
  | 'playing'
  | 'release'
  | 'replaceAsync'
  | 'status'
  | 'timeUpdateEventInterval'
  | 'volume'
>;

export class VideoPlayerAdapter<Native extends ModulePlayer> implements VideoPlayer {
  private readonly events = new NamedEvents<VideoEvents>();
  /** Whether the newest source has been loaded. */
  private isLoaded = false;
  /** Whether its view has painted the newest source, of which it tells once. */
  private isPainted = false;
  /** Sources that the platform hasn't taken yet: until then, its events are those of the source before. */
  private replacing = 0;
  private sound = { volume: 1, muted: false };
  /** The last one that was written; null before the first. */
  private gain: number | null = null;

  constructor(
    /** For the view that shows it. */
    readonly native: Native,
    buffering?: VideoBuffering,
  ) {
    native.timeUpdateEventInterval = 0;
    // Else the next film with sound would pause the radio, and another app's sound the film.
    native.audioMixingMode = 'mixWithOthers';
    if (buffering) {
      native.bufferOptions = {
        preferredForwardBufferDuration: buffering.forwardSeconds,
        minBufferForPlayback: buffering.minSecondsBeforePlayback,
        maxBufferBytes: buffering.maxBytes,
        prioritizeTimeOverSizeThreshold: false,
      };
    }
    native.addListener('playToEnd', () => {
      // The platform also reaches the "end" of nothing: when a player is made, and when its source is taken away.
      if (this.isLoaded) this.tell('end', undefined);
    });
    native.addListener('playingChange', ({ isPlaying }) => {
      this.tell('playing', { isPlaying });
      if (isPlaying && this.isPainted) this.tell('picture', undefined);
    });
    native.addListener('statusChange', ({ status, error }) => {
      if (this.replacing === 0) this.tell('status', { status, ...(error && { error }) });
    });
    native.addListener('sourceLoad', ({ duration, availableVideoTracks }) => {
      if (this.replacing > 0) return;
      this.isLoaded = true;
      this.tell('sourceLoaded', { duration: knownDuration(duration), videoTracks: availableVideoTracks });
    });
  }

  /** The platform carries replacements out in the order of the calls, so the newest wins. */
  async replace(source: string | null): Promise<void> {
    this.isLoaded = false;
    this.isPainted = false;
    this.replacing += 1;
    try {
      await answerOf('replace', this.native.replaceAsync(source));
    } finally {
      this.replacing -= 1;
    }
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
    return this.sound.volume;
  }
  set volume(volume: number) {
    this.sound.volume = volume;
    this.applySound();
  }

  get muted(): boolean {
    return this.sound.muted;
  }
  set muted(muted: boolean) {
    this.sound.muted = muted;
    this.applySound();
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

  /**
   * The platform takes a volume up later, on its main thread, and then sets its property to it once more. With a newer
   * one in that, the two would follow each other for ever, so each waits for the one before: whoever asks for the
   * position waits for that thread. The platform's own "muted" has the same flaw, and can lose the volume.
   */
  private applySound(): void {
    const { volume, muted } = this.sound;
    const gain = muted ? 0 : volume;
    if (gain === this.gain) return;
    if (this.gain !== null) void this.native.currentTime;
    this.gain = gain;
    this.native.volume = gain;
  }

  /** Never inside the call that causes the event. */
  private tell<E extends keyof VideoEvents>(event: E, payload: VideoEvents[E]): void {
    queueMicrotask(() => this.events.emit(event, payload));
  }
}

/** The platform gives a huge negative number while it doesn't know. */
const knownDuration = (seconds: number) => Math.max(0, seconds);
