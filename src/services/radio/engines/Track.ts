import { guardedSync } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import { type AudioPlayer, device } from '../../../platform';
import { getLogger } from '../../logging/getLogger';

const log = getLogger('radio-audio-engine');

const RAMP_STEP_MS = 50;
const END_POLL_MS = 500;
const SHORTEST_POLL_MS = 20;
/** Left of a track when the next one begins, which takes a moment to be heard. */
const OVERLAP_S = 0.25;
const END_GRACE_MS = 15_000;
/** For a track whose length nobody knows. */
const MAX_TRACK_WAIT_MS = 660_000;
const SHORTEST_SOUND_S = 0.05;

/** One song or spot in a player of its own, from its first sound to its last. */
export class Track {
  /** Settles at its end, at a failure, and when it is told to end. */
  readonly ended: Promise<void>;
  /** Settles `ended`; the player plays on. */
  readonly end: () => void;
  isOver = false;
  isReleased = false;
  private hasSounded = false;
  private hasFailed = false;
  /** Of the volume: 0 to 1. */
  private gain = 0;
  private endFade: () => void = () => undefined;
  private stopStep: () => void = () => undefined;
  private stopLooking: () => void = () => undefined;
  private readonly playing = new Stopwatch();

  constructor(
    private readonly player: AudioPlayer,
    private volume: number,
    /** As the server knows it. */
    private readonly durationMs: number | null,
  ) {
    let settle = () => {};
    this.ended = new Promise((resolve) => (settle = resolve));
    this.end = () => {
      if (this.isOver) return;
      // The player forgets where it stood when it goes.
      this.hasSounded = this.wasHeard;
      this.isOver = true;
      this.stopLooking();
      settle();
    };
    player.on('end', this.end);
    player.on('status', ({ status, error }) => {
      if (status !== 'error') return;
      log.warn('Áudio recusado pelo player', { error: error?.message });
      this.hasFailed = true;
      this.end();
    });
  }

  /** Silent until it is faded in. */
  start(): void {
    this.applyVolume();
    this.playing.start();
    const hasStarted = guardedSync(log.warn, 'Áudio recusado pelo player', () => {
      this.player.play();
      return true;
    });
    if (hasStarted) this.lookForEnd();
    else this.end();
  }

  get isPlaying(): boolean {
    return this.ask('reprodução', ({ isPlaying }) => isPlaying) ?? false;
  }

  /** At least in part. One that breaks off counts like one that never began: nobody has got what was to be heard. */
  get wasHeard(): boolean {
    return !this.hasFailed && (this.hasSounded || this.position > SHORTEST_SOUND_S);
  }

  /** In seconds; 0 when the player doesn't tell. */
  get position(): number {
    return this.ask('posição', ({ position }) => position) ?? 0;
  }

  /** In seconds; 0 while unknown. */
  get duration(): number {
    if (this.durationMs !== null && this.durationMs > 0) return this.durationMs / 1000;
    return this.ask('duração', ({ duration }) => duration) ?? 0;
  }

  /** Throws when the player refuses it. */
  setVolume(volume: number): void {
    this.volume = volume;
    this.player.volume = volume * this.gain;
  }

  /** Takes the place of a fade that is still going on. Never rejects. */
  fadeTo(gain: number, ms: number): Promise<void> {
    this.stopFade();
    if (this.isReleased) return Promise.resolve();
    const from = this.gain;
    const steps = Math.max(1, Math.round(ms / RAMP_STEP_MS));
    return new Promise((resolve) => {
      this.endFade = resolve;
      const step = (i: number) => {
        this.gain = from + ((gain - from) * i) / steps;
        this.applyVolume();
        if (i < steps) this.stopStep = device.timers.after(RAMP_STEP_MS, () => step(i + 1));
        else resolve();
      };
      step(1);
    });
  }

  release(): void {
    if (this.isReleased) return;
    this.end();
    this.isReleased = true;
    this.stopFade();
    guardedSync(log.debug, 'falha ao liberar player', () => this.player.release());
  }

  /** Undefined when the player has gone, or doesn't tell. */
  private ask<T>(name: string, question: (player: AudioPlayer) => T): T | undefined {
    if (this.isReleased) return undefined;
    return guardedSync(log.debug, `${name} indisponível`, () => question(this.player));
  }

  private stopFade(): void {
    this.stopStep();
    this.endFade();
  }

  private applyVolume(): void {
    guardedSync(log.debug, 'falha ao ajustar volume', () => this.setVolume(this.volume));
  }

  /** Players tell of the end, but not before it, and some never do. */
  private lookForEnd(): void {
    const { duration } = this;
    const hasDuration = duration > 0;
    const limitMs = hasDuration ? duration * 1000 + END_GRACE_MS : MAX_TRACK_WAIT_MS;
    const leftMs = hasDuration ? (duration - OVERLAP_S - this.position) * 1000 : END_POLL_MS;
    const isTooLong = !this.playing.isWithin(limitMs);
    if (isTooLong) {
      log.warn('radio.track_end_timeout', { limitMs, hasDuration, fromServer: Boolean(this.durationMs) });
    }
    if (isTooLong || leftMs <= 0) {
      this.end();
      return;
    }
    const pauseMs = Math.min(Math.max(leftMs, SHORTEST_POLL_MS), END_POLL_MS);
    this.stopLooking = device.timers.after(pauseMs, () => this.lookForEnd());
  }
}
