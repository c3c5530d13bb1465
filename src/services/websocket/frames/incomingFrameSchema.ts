import * as v from 'valibot';

import type { FrameCheck } from '../incomingFrame';

const envelope = v.looseObject({ type: v.string(), timestamp: v.exactOptional(v.string()) });

/** Checks only what every message has; each handler checks the rest of its own. */
export function validateIncomingFrame(value: unknown): FrameCheck {
  const { success, output, issues } = v.safeParse(envelope, value);
  if (success) return { success, data: output };
  return {
    success,
    issues: issues.map((issue) => ({ path: v.getDotPath(issue) ?? '', message: issue.message })),
  };
}
