import { errorText } from './errorText';

type Report = (message: string, context: { error: string }) => void;

/**
 * Runs one step of a sequence whose failure must not stop the rest: the failure goes to the log (a logger's `warn`
 * or `error`) under the given text, and the step gives undefined.
 */
export async function guarded<T>(
  report: Report,
  failureText: string,
  step: () => T | Promise<T>,
): Promise<T | undefined> {
  try {
    return await step();
  } catch (error) {
    report(failureText, { error: errorText(error) });
    return undefined;
  }
}

/** The same for a step that has nothing to wait for. */
export function guardedSync<T>(report: Report, failureText: string, step: () => T): T | undefined {
  try {
    return step();
  } catch (error) {
    report(failureText, { error: errorText(error) });
    return undefined;
  }
}
