const NAME = 'NoAnswer';

/** The device has kept a caller waiting for too long. The call may still be carried out, or hold up others for good. */
export class NoAnswer extends Error {
  override readonly name = NAME;

  constructor(call: string, ms: number) {
    super(`${call}: no answer for ${ms} ms`);
  }
}

export const isNoAnswer = (error: unknown): boolean => error instanceof Error && error.name === NAME;
