import { sleep } from '../../../lib/sleep';
import { backoffDelay } from './radioDownloadIntegrity';

/** Runs the task with the number of the attempt, from 1, until it succeeds. Nothing is tried again after an abort. */
export async function withRetry<T>(
  task: (attempt: number) => Promise<T>,
  attempts: number,
  signal?: AbortSignal,
): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await task(attempt);
    } catch (error) {
      if (attempt >= attempts || signal?.aborted) {
        throw error instanceof Error ? error : new Error('retry failed', { cause: error });
      }
      await sleep(backoffDelay(attempt));
    }
  }
}
