import type { Power } from './Power';
import type { CallTraits, Thread } from './Thread';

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

interface Traits extends CallTraits {
  /** Null for a call that keeps no other waiting. */
  thread?: Thread | null | undefined;
}

const never = () => new Promise<never>(() => undefined);

/**
 * A store whose calls a test can make fail or hang. A call that fails or hangs stores nothing, and one that hangs keeps
 * all others of its thread waiting.
 */
export abstract class Breakable<Call extends string> {
  private faults: Fault<Call>[] = [];

  constructor(
    protected readonly power: Power,
    /** Without one, no call waits for another. */
    protected readonly thread?: Thread,
  ) {}

  fail(
    call: Call,
    { error = `${call} failed`, only, times = Infinity }: FaultOptions & { error?: unknown } = {},
  ) {
    const outcome = () => {
      throw typeof error === 'string' ? new Error(error) : error;
    };
    this.faults.push({ call, only, timesLeft: times, outcome });
  }

  hang(call: Call, { only, times = Infinity }: FaultOptions = {}) {
    this.faults.push({ call, only, timesLeft: times, outcome: never });
  }

  /** Takes back every `fail` and `hang`. */
  heal(): void {
    this.faults = [];
    this.thread?.free();
  }

  /** Does the work at once where nothing keeps the thread busy, and answers in a microtask. */
  protected async read<T>(
    call: Call,
    subject: string,
    work: () => T,
    { thread = this.thread, ...traits }: Traits = {},
  ): Promise<T> {
    const attempt = () => this.takeFault(call, subject)?.outcome() ?? work();
    try {
      const result = await (thread ? thread.run(attempt, traits) : attempt());
      if (!this.power.isOut) return result;
    } catch (error) {
      if (!this.power.isOut) throw error;
    }
    return never();
  }

  protected write(
    call: Call,
    subject: string,
    whole: () => void,
    { half, ...traits }: Traits & { half?: () => void } = {},
  ): Promise<void> {
    return this.read(call, subject, () => this.power.write(whole, half), traits);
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
