import { inTime } from './inTime';

const TIME_UP = Symbol('time is up');

/** The operation's result, or a failure when it takes longer than `ms`. The operation itself goes on. */
export async function failAfter<T>(operation: Promise<T>, ms: number, failure: () => Error): Promise<T> {
  const result = await inTime(operation, ms, TIME_UP);
  if (result === TIME_UP) throw failure();
  return result;
}
