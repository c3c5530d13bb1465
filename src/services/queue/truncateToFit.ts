/** Makes a value's JSON text fit a budget by shortening its texts and lists, whatever its shape. */

/** Counted, like all sizes here, in characters of the JSON text. */
export const DEFAULT_MAX_ITEM_BYTES = 8192;
export const TRUNCATION_MARK = '…[truncado]';

/** What is left of a value that no cut makes small enough. */
export interface TruncationPlaceholder {
  type?: string;
  truncated: true;
  originalBytes: number;
}

const MAX_ROUNDS = 6;
const MIN_KEPT_CHARACTERS = 16;
/** Outside input can be nested so deep that the way down ends the logic. */
const MAX_DEPTH = 50;

/** Gives the very same value back when it fits, or when it has no measurable JSON text. */
export function truncateToFit(value: unknown, budget: number): unknown {
  const length = jsonText(value)?.length;
  if (length === undefined || length <= budget) return value;

  let ratio = budget / length;
  let best: unknown;
  for (let round = 0; round < MAX_ROUNDS; round += 1) {
    const candidate = cut(value, ratio);
    const candidateLength = jsonText(candidate)?.length ?? Infinity;
    if (candidateLength > budget) {
      ratio *= 0.6;
      continue;
    }
    // Much room left means that more of the value could have stayed.
    if (candidateLength > 0.7 * budget) return candidate;
    best = candidate;
    ratio *= 1.4;
  }
  return best ?? placeholderFor(value, length);
}

/** Null when the value can't be written as JSON at all. */
export function jsonText(value: unknown): string | null {
  try {
    // The type of `stringify` hides that a value without a JSON text gives undefined.
    const text: string | undefined = JSON.stringify(value);
    return text ?? '';
  } catch {
    return null;
  }
}

function cut(value: unknown, ratio: number, depth = 0): unknown {
  if (typeof value === 'string') return cutText(value, ratio);
  if (typeof value !== 'object' || value === null) return value;
  if (depth === MAX_DEPTH) return TRUNCATION_MARK;
  const cutMember = (member: unknown) => cut(member, ratio, depth + 1);
  if (Array.isArray(value)) return cutList(value, ratio, cutMember);
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, cutMember(member)]));
}

function cutText(text: string, ratio: number): string {
  const kept = Math.max(MIN_KEPT_CHARACTERS, Math.floor(text.length * ratio) - TRUNCATION_MARK.length);
  if (text.length <= kept) return text;
  // Half a character at the end would make the text unreadable for a strict reader.
  return text.slice(0, kept).replace(/[\uD800-\uDBFF]$/, '') + TRUNCATION_MARK;
}

function cutList(
  list: readonly unknown[],
  ratio: number,
  cutElement: (element: unknown) => unknown,
): unknown[] {
  const kept = Math.max(1, Math.floor(list.length * ratio));
  const elements = list.slice(0, kept).map(cutElement);
  return list.length > kept ? [...elements, `${TRUNCATION_MARK} +${list.length - kept}`] : elements;
}

function placeholderFor(value: unknown, originalBytes: number): TruncationPlaceholder {
  const type = typeof value === 'object' && value !== null && 'type' in value ? value.type : undefined;
  return { ...(typeof type === 'string' && { type }), truncated: true, originalBytes };
}
