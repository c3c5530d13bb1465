import { PAIRING_CODE_TTL_MS } from '../../../constants/timingConstants';
import { Stopwatch } from '../../../lib/Stopwatch';

/** Times are dates, for people to see: milliseconds since the epoch, 0 when there is none. */
export interface PairingCodeState {
  code: string | null;
  /** A request is under way. */
  isGenerating: boolean;
  /** Failed requests since the count was last reset. */
  attempts: number;
  /** When the current code was obtained. */
  lastAttemptTime: number;
  nextRetryTime: number;
  /** The code has paired the screen already. */
  usedForAuth: boolean;
}

const INITIAL: Readonly<PairingCodeState> = {
  code: null,
  isGenerating: false,
  attempts: 0,
  lastAttemptTime: 0,
  nextRetryTime: 0,
  usedForAuth: false,
};

export class PairingCodeStore {
  private state: PairingCodeState = { ...INITIAL };
  private readonly sinceObtained = new Stopwatch();

  get code(): string | null {
    return this.state.code;
  }

  get isGenerating(): boolean {
    return this.state.isGenerating;
  }

  get usedForAuth(): boolean {
    return this.state.usedForAuth;
  }

  /** Infinity for a code that was never obtained. By a clock that nobody can set. */
  get ageMs(): number {
    return this.sinceObtained.elapsedMs;
  }

  snapshot(): PairingCodeState {
    return { ...this.state };
  }

  isExpired(): boolean {
    return !this.state.code || this.ageMs > PAIRING_CODE_TTL_MS;
  }

  markGenerating(): void {
    this.state.isGenerating = true;
  }

  clearGenerating(): void {
    this.state.isGenerating = false;
  }

  /** A code that the screen asked for. */
  applyGenerated(code: string): void {
    this.applyExternal(code);
    this.state.attempts = 0;
  }

  /** A code that the server sent of its own accord. */
  applyExternal(code: string): void {
    const lastAttemptTime = Date.now();
    Object.assign(this.state, { code, lastAttemptTime, isGenerating: false, usedForAuth: false });
    this.sinceObtained.start();
  }

  /** Returns the failures so far. A code that still pairs the screen stays. */
  markFailure(): number {
    this.state.isGenerating = false;
    this.state.attempts += 1;
    if (this.isExpired()) this.dropCode();
    return this.state.attempts;
  }

  dropCode(): void {
    Object.assign(this.state, { code: null, usedForAuth: false });
  }

  resetAttempts(): void {
    this.state.attempts = 0;
    this.state.nextRetryTime = 0;
  }

  setNextRetryTime(time: number): void {
    this.state.nextRetryTime = time;
  }

  markUsed(): void {
    if (this.state.code) this.state.usedForAuth = true;
  }

  reset(): void {
    this.state = { ...INITIAL };
    this.sinceObtained.reset();
  }
}
