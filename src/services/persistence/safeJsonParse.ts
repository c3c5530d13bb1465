/*
 * Turns stored text into a value without throwing. The input passes up to three gates in turn: it
 * must be a string, parse as JSON and, if a schema is given, satisfy it. The first gate that fails
 * logs one warning and returns the caller's own fallback object.
 */
import * as v from 'valibot';

import { errorText } from '../../lib/errorText';
import { schemaIssues } from '../../lib/schemaIssues';
import { getLogger } from '../logging/getLogger';

const log = getLogger('safe-json-parse');

/** The parsed value, or the fallback with a warning. Never throws. */
export function safeJsonParse(text: unknown, fallback: unknown): unknown;
export function safeJsonParse<Schema extends v.GenericSchema, Fallback>(
  text: unknown,
  fallback: Fallback,
  schema: Schema,
): v.InferOutput<Schema> | Fallback;
export function safeJsonParse(text: unknown, fallback: unknown, schema?: v.GenericSchema): unknown {
  const fail = (message: string, reason: string, details: object): unknown => {
    log.warn(message, { ...details, success: false, data: fallback, reason });
    return fallback;
  };

  if (typeof text !== 'string') {
    // `typeof null` is 'object', so null gets its own name.
    return fail('invalid input', 'invalid_input', { inputType: text === null ? 'null' : typeof text });
  }
  let parsed: unknown;
  try {
    parsed = JSON.parse(text);
  } catch (error) {
    return fail('json parse failed', 'parse_error', { error: errorText(error) });
  }
  if (!schema) return parsed;
  const checked = v.safeParse(schema, parsed);
  // The output can differ from the parsed value, as the schema may add defaults or drop keys.
  if (checked.success) return checked.output;
  return fail('schema validation failed', 'schema_error', { issues: schemaIssues(checked.issues) });
}
