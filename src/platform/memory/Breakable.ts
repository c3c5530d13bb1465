import type { Power } from './Power';

interface Fault<Call> {
  call: Call;
  /** Only this key or path. */
  only: string | RegExp | undefined;
  timesLeft: number;
  outcome: () => Promise<never>;
}

export interface FaultOptions {
  only?: string | RegExp;
  times?: number;
}

const never = () => new Promise<never>(() => undefined);

/** A store whose calls a test can make fail or hang. A call that fails or hangs stores nothing. */
export abstract class Breakable<Call extends string> {
  private faults: Fault<Call>[] = [];

  constructor(protected readonly power: Power) {}

  fail(
    call: Call,
    { error = `${call} failed`, only, times = Infinity }: FaultOptions & { error?: unknown } = {},
  ) {
    const reason = typeof error === 'string' ? new Error(error) : error;
    this.faults.push({ call, only, timesLeft: times, outcome: () => Promise.reject(reason as Error) });
  }

  hang(call: Call, { only, times = Infinity }: FaultOptions = {}) {
    this.faults.push({ call, only, timesLeft: times, outcome: never });
  }

  /** Takes back every `fail` and `hang`. */
  heal(): void {
    this.faults = [];
  }

  /** Does the work at once, so that calls take effect in their order, and answers in a microtask. */
  protected async read<T>(call: Call, subject: string, work: () => T): Promise<T> {
    const fault = this.takeFault(call, subject);
    if (fault) return fault.outcome();
    const result = work();
    return this.power.isOut ? never() : result;
  }

  protected write(call: Call, subject: string, whole: () => void, half?: () => void): Promise<void> {
    return this.read(call, subject, () => this.power.write(whole, half));
  }

  private takeFault(call: Call, subject: string): Fault<Call> | undefined {
    const fault = this.faults.find(
      ({ call: broken, only, timesLeft }) =>
        broken === call &&
        timesLeft > 0 &&
        (only === undefined || (typeof only === 'string' ? only === subject : only.test(subject))),
    );
    if (fault) fault.timesLeft -= 1;
    return fault;
  }
}
