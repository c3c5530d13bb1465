/**
 * Like `Promise.all`, but waits for the others when one fails, so that none of them goes on behind the back of
 * whatever comes next.
 */
export async function allDone(steps: readonly Promise<unknown>[]): Promise<void> {
  const outcomes = await Promise.allSettled(steps);
  const failure = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failure) throw failure.reason;
}
