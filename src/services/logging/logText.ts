/** How a log line's context becomes text: whole where there is room, in outline where there isn't. */
import { errorText } from '../../lib/errorText';

const MAX_TEXT = 80;
const MAX_ITEMS = 5;
const MAX_DEPTH = 3;
/**
 * More than the seven characters of the mark '…[trim]': with a budget of 100, 86 characters and
 * the mark make 93.
 */
const TRIM_ROOM = 14;

/** JSON that never fails. An object met for the second time is left out, wherever it stood first. */
export function safeSerialize(value: unknown): string {
  const seen = new Set<object>();
  try {
    return JSON.stringify(value, (_name, item: unknown) => {
      // JSON would drop such a field without a trace.
      if (typeof item === 'function') return functionText(item);
      // Dates arrive here as strings, since toJSON runs before the replacer.
      if (typeof item !== 'object' || item === null) return item;
      if (seen.has(item)) return '[Circular]';
      seen.add(item);
      return item;
    });
  } catch (error) {
    // Reached by a bigint or a getter that throws, for example.
    return JSON.stringify({ _serializationError: errorText(error) });
  }
}

/** A compact outline, much like JSON, that fits the budget. */
export function summarizeData(
  value: unknown,
  budget: number,
  depth = 0,
  seen: Set<object> = new Set(),
): string {
  switch (typeof value) {
    case 'number':
    case 'boolean':
      return String(value);
    case 'string':
      return JSON.stringify(shortened(value));
    case 'function':
      return JSON.stringify(functionText(value));
    case 'undefined':
    case 'bigint':
    case 'symbol':
      // JSON has no form for these; 1n becomes "1".
      return JSON.stringify(String(value));
    case 'object':
      return value === null ? 'null' : summarizeObject(value, budget, depth, seen);
  }
}

function summarizeObject(value: object, budget: number, depth: number, seen: Set<object>): string {
  // A Date has no fields of its own and would come out as {}.
  if (value instanceof Date) return JSON.stringify(value);
  if (seen.has(value)) return '"[Circular]"';
  seen.add(value);

  const isArray = Array.isArray(value);
  // The outermost value has depth 0, so in {a:{b:{c:{}}}} the object under c is the first to be
  // replaced.
  if (depth >= MAX_DEPTH) return isArray ? '"[Array depth limit]"' : '"[Object depth limit]"';
  const summarize = (item: unknown) => summarizeData(item, budget, depth + 1, seen);
  // Each level gets the whole budget, not what is left of it; the cut below then holds at every
  // level.
  const text = isArray ? summarizeItems(value, budget, summarize) : summarizeFields(value, budget, summarize);
  return text.length > budget ? `${text.slice(0, Math.max(budget - TRIM_ROOM, 0))}…[trim]` : text;
}

function summarizeItems(items: unknown[], budget: number, summarize: (item: unknown) => string): string {
  const texts: string[] = [];
  for (const item of items.slice(0, MAX_ITEMS)) {
    texts.push(summarize(item));
    // Saves summarizing further items once summarizeObject will have to cut the text anyway.
    if (texts.join().length > budget) break;
  }
  const rest = items.length > MAX_ITEMS ? `…(+${items.length - MAX_ITEMS})` : '';
  return `[${texts.join()}${rest}]`;
}

function summarizeFields(value: object, budget: number, summarize: (item: unknown) => string): string {
  const texts: string[] = [];
  let length = '{}'.length;
  for (const [name, item] of Object.entries(value)) {
    const text = `${JSON.stringify(name)}:${summarize(item)}`;
    // The 1 is the comma before every field but the first.
    length += text.length + (texts.length > 0 ? 1 : 0);
    if (length > budget) {
      // Stands in for the field that didn't fit and all after it; it isn't counted, so
      // summarizeObject may still cut the text.
      texts.push('"…":"[truncated]"');
      break;
    }
    texts.push(text);
  }
  return `{${texts.join()}}`;
}

function shortened(text: string): string {
  return text.length > MAX_TEXT ? `${text.slice(0, MAX_TEXT)}…(len=${text.length})` : text;
}

function functionText(value: { name: string }): string {
  return `[Function ${value.name || 'anonymous'}]`;
}
