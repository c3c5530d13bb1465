import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { errorText } from '../../../lib/errorText';
import { Stopwatch, uptimeMs } from '../../../lib/Stopwatch';
import { duckFactor } from '../../sound/duckFactor';
import type { RadioAudioEngine } from '../engines/AudioPlayerEngine';
import { pause } from '../../pause';
import type { RadioTelemetry } from '../programme';
import type { AudioResolver, ResolvedRadioAudio } from '../schedule/audioResolver';
import { nextAction, type RadioControllerState, type RadioNextAction } from '../schedule/radioDecisions';
import type { RadioSchedule } from '../schedule/RadioSchedule';
import { crossfadeFor } from './crossfadeFor';
import { ProgressWatch } from './ProgressWatch';
import { RadioBooks } from './RadioBooks';

const MIN_STEP_MS = 1000;
const LONGEST_REST_MS = 60_000;
/** In a row. A television that refuses every sound must not be kept busy with new players. */
const REFUSALS_WITHOUT_REST = 3;
const STUCK_STEP_MS = 720_000;
const STUCK_GRACE_MS = 60_000;
const CHECKS_PER_STALL = 2;
const STALLS_TO_GIVE_UP = 3;
const LEAST_VOLUME_CHANGE = 0.001;

export interface RadioControllerDeps {
  engine: RadioAudioEngine;
  resolver: Pick<AudioResolver, 'resolve'>;
  /** The present one. */
  schedule: () => RadioSchedule;
  timezone: () => string;
  /** The server's time. */
  now: () => number;
  /** Lowers the sound of the films: 1 is not at all. */
  setDuckFactor: (factor: number) => void;
  /** 0 to 1. */
  volume: () => number;
  onTelemetry?: RadioTelemetry;
  onTrackChange?: (audioId: string | null) => void;
  currentVisualMediaId?: () => string | null;
  /** The player can't play this audio's file. */
  onRefused?: (audioId: string) => void;
  onStuckGiveUp?: () => void;
}

type AudioAction = Exclude<RadioNextAction, { action: 'silence' }>;
type StepResult = RadioNextAction | { action: 'skip'; audioId: string };

/** Plays one thing after the other, for as long as it runs. */
export class RadioPlayerController {
  private isRunning = false;
  /** For good: the radio starts again with a new controller. */
  private isStopped = false;
  private currentAudioId: string | null = null;
  private currentEnergyEnd: readonly number[] = [];
  private lastAppliedVolume: number | null = null;
  private readonly books: RadioBooks;
  private readonly progress = new ProgressWatch();
  private readonly stepTime = new Stopwatch();
  /** What plays was ended because it stood still. */
  private hasStalled = false;
  /** In a row, since something was heard. */
  private skips = 0;
  private refusals = 0;
  /** Songs whose absence has been told. */
  private readonly toldMissing = new Set<string>();

  constructor(
    private readonly deps: RadioControllerDeps,
    lastSongId: string | null = null,
  ) {
    this.books = new RadioBooks(lastSongId);
  }

  get isPlaying(): boolean {
    return this.currentAudioId !== null;
  }

  get lastSongId(): string | null {
    return this.books.lastSongId;
  }

  getState(): RadioControllerState {
    return this.books.state;
  }

  reshuffleFrom(songIds: readonly string[], random?: () => number): void {
    this.books.reshuffleFrom(songIds, random);
  }

  advanceShuffle(songId: string, schedule: RadioSchedule): void {
    this.books.advanceShuffle(songId, schedule);
  }

  /** Settles when it is stopped. Never rejects. */
  async start(): Promise<void> {
    if (this.isRunning || this.isStopped) return;
    this.isRunning = true;
    while (this.isRunning) {
      this.stepTime.start();
      const result = await this.step().catch((error: unknown) => {
        this.tell('radio.step_error', { error: errorText(error) });
        return null;
      });
      const restMs = this.restAfter(result) - this.stepTime.elapsedMs;
      this.stepTime.reset();
      if (restMs > 0 && this.isRunning) await pause(restMs);
    }
  }

  /** Settles when nothing sounds any more. Never rejects. */
  stop(): Promise<void> {
    this.isRunning = false;
    this.isStopped = true;
    return this.silence();
  }

  /** Decides what comes next, and plays it to its end. */
  async step(): Promise<StepResult> {
    const schedule = this.deps.schedule();
    const now = this.deps.now();
    const startedAt = uptimeMs();
    const action = this.decide(schedule, now);
    if (action.action === 'silence') {
      this.books.enterSilence();
      await this.silence();
      return action;
    }
    const { audioId } = action;
    const appearance = this.books.state.currentAppearanceToken;
    const audio = await this.deps.resolver.resolve(audioId);
    if (this.isSilenced) return { action: 'silence' };
    const wasHeard = audio !== null && (await this.play(audioId, audio, schedule));
    // Ended before it could be heard, and not by a fault of its own.
    if (!wasHeard && this.isSilenced) return { action: 'silence' };

    const entry = schedule.audios.find((each) => each.audioId === audioId);
    const delayMs =
      action.action === 'interleave' && entry ? this.books.closeSpot(entry, startedAt, appearance) : null;
    if (!wasHeard) return this.skip(action, schedule, audio !== null);
    this.skips = 0;
    this.refusals = 0;
    if (action.action === 'interleave') {
      this.books.state.lastWasInterleave = true;
      const scheduledAt = delayMs === null ? null : now - delayMs;
      this.tell('radio.interleave_executed', { audioId, scheduledAt, actualAt: now, driftMs: delayMs });
    } else {
      this.toldMissing.delete(audioId);
      this.books.closeSong(audioId, schedule);
      this.tell('radio.track_played', { audioId });
    }
    return action;
  }

  /** Called every few seconds: ends what hangs. */
  checkWatchdog(checksPerStall = CHECKS_PER_STALL, stallsToGiveUp = STALLS_TO_GIVE_UP): void {
    const { engine, currentVisualMediaId } = this.deps;
    this.syncVolume();
    // An item may come and go while a song plays.
    this.books.see(currentVisualMediaId?.() ?? null);
    const { currentAudioId: audioId } = this;
    const longestMs = Math.max(STUCK_STEP_MS, engine.getDuration() * 1000 + STUCK_GRACE_MS);
    if (this.stepTime.isRunning && !this.stepTime.isWithin(longestMs)) {
      this.tell('radio.loop_stuck', { elapsedMs: Math.round(this.stepTime.elapsedMs), audioId });
      this.stepTime.reset();
      this.giveUp();
      return;
    }
    if (audioId === null) {
      this.progress.reset();
      return;
    }
    if (!this.progress.isStalled(engine.getPosition(), checksPerStall)) return;
    const consecutive = this.progress.consecutiveStalls;
    this.tell('radio.player_stalled', { audioId, consecutive });
    this.hasStalled = true;
    if (consecutive < stallsToGiveUp) {
      void this.silence();
      return;
    }
    this.tell('radio.player_gave_up', { consecutive });
    this.progress.consecutiveStalls = 0;
    this.giveUp();
  }

  resetWatchdog(): void {
    this.progress.reset();
  }

  /** Takes up a new volume in the middle of a song. */
  syncVolume(): void {
    const volume = this.deps.volume();
    const change = Math.abs(volume - (this.lastAppliedVolume ?? Infinity));
    if (!this.isPlaying || !Number.isFinite(volume) || change < LEAST_VOLUME_CHANGE) return;
    this.lastAppliedVolume = volume;
    try {
      this.deps.engine.setVolume(volume);
      this.tell('radio.volume_applied', { volume });
    } catch (error) {
      this.tell('radio.volume_apply_failed', { error: errorText(error) });
    }
  }

  /** A radio that is switched off is silent at once, not after its song. */
  async applyEnabledState(isEnabled: boolean): Promise<void> {
    if (isEnabled || !this.isPlaying) return;
    this.tell('radio.disabled_stop', { audioId: this.currentAudioId });
    this.books.enterSilence();
    await this.silence();
  }

  setCurrentAudio(audioId: string | null): void {
    if (audioId === this.currentAudioId) return;
    this.currentAudioId = audioId;
    this.deps.onTrackChange?.(audioId);
  }

  crossfadeFor(energyEnd: readonly number[], energyStart: readonly number[]): number {
    return crossfadeFor(energyEnd, energyStart);
  }

  currentDuck({ duckingIntensity, duckingEnabled }: RadioSchedule, loudnessLufs: number | null): number {
    return duckFactor(duckingIntensity, duckingEnabled, loudnessLufs);
  }

  private get isSilenced(): boolean {
    return this.isStopped || !this.deps.schedule().enabled;
  }

  private decide(schedule: RadioSchedule, now: number): RadioNextAction {
    const { state } = this.books;
    const currentVisualMediaId = this.deps.currentVisualMediaId?.() ?? null;
    this.books.see(currentVisualMediaId);
    const ask = () =>
      nextAction(schedule, state, now, this.deps.timezone(), { uptimeMs: uptimeMs(), currentVisualMediaId });
    let action = ask();
    if (action.action === 'silence') return action;
    if (this.books.putOffSpots(schedule)) {
      const next = ask();
      // Without songs there is nothing that a spot could wait for.
      if (next.action !== 'silence') action = next;
    }
    if (action.action !== 'music' || state.shuffleQueue.includes(action.audioId)) return action;
    // What is left of the queue may not play now, and would keep it from ever being filled again.
    this.books.refill(schedule);
    return ask();
  }

  private async play(audioId: string, audio: ResolvedRadioAudio, schedule: RadioSchedule): Promise<boolean> {
    const { path, energyStart, energyEnd, loudnessLufs, durationMs } = audio;
    const crossfadeMs = this.crossfadeFor(this.currentEnergyEnd, energyStart);
    const volume = this.deps.volume();
    this.deps.setDuckFactor(this.currentDuck(schedule, loudnessLufs));
    this.setCurrentAudio(audioId);
    this.currentEnergyEnd = energyEnd;
    this.resetWatchdog();
    this.lastAppliedVolume = volume;
    this.hasStalled = false;
    const wasHeard = await this.deps.engine.play(path, { crossfadeMs, volume, durationMs });
    if (!wasHeard && !this.hasStalled && !this.isSilenced) this.deps.onRefused?.(audioId);
    return wasHeard && !this.hasStalled;
  }

  private skip({ action, audioId }: AudioAction, schedule: RadioSchedule, isRefused: boolean): StepResult {
    this.skips += 1;
    if (isRefused) this.refusals += 1;
    const isSong = action === 'music';
    if (!isSong || !this.toldMissing.has(audioId)) this.tell('radio.skip_missing', { audioId });
    if (isSong) {
      this.toldMissing.add(audioId);
      this.advanceShuffle(audioId, schedule);
    }
    // With no song left, a spot may follow another.
    if (this.skips > schedule.audios.length) this.books.state.lastWasInterleave = false;
    this.deps.setDuckFactor(1);
    this.setCurrentAudio(null);
    return { action: 'skip', audioId };
  }

  /** Counted from the step's start. What can't be played must not leave a silence before the next that can. */
  private restAfter(result: StepResult | null): number {
    if (result?.action !== 'skip') return MIN_STEP_MS;
    const hasHope = this.skips <= this.deps.schedule().audios.length;
    if (hasHope && this.refusals <= REFUSALS_WITHOUT_REST) return 0;
    const attempt = this.refusals - REFUSALS_WITHOUT_REST;
    return computeBackoffDelay({ attempt, baseMs: MIN_STEP_MS, maxMs: LONGEST_REST_MS });
  }

  private giveUp(): void {
    void this.stop();
    this.deps.onStuckGiveUp?.();
  }

  /** All that others see of a silence comes first: the next track may begin while this one fades out. */
  private silence(): Promise<void> {
    this.deps.setDuckFactor(1);
    this.currentEnergyEnd = [];
    this.setCurrentAudio(null);
    return this.deps.engine.stop();
  }

  private tell(name: string, data: Readonly<Record<string, unknown>>): void {
    this.deps.onTelemetry?.(name, data);
  }
}
