import { asRecord, asText } from './records';

/** What to say of a caught value, which need not be an error: a socket's failure is an event with a message. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : (asText(asRecord(error)['message']) ?? String(error));
}
