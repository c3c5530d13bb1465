import { failAfter } from '../../lib/failAfter';
import { NoAnswer } from '../NoAnswer';

/** The platform's answer, or a failure when it keeps us waiting: some of its calls can hang for ever. */
export function answerOf<T>(call: string, answer: Promise<T>, ms = 30_000): Promise<T> {
  return failAfter(answer, ms, () => new NoAnswer(call, ms));
}
