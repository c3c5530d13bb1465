import * as v from 'valibot';

import { EVENT } from '../../../constants/events';
import { asRecord, asText, isRecord, type JsonObject } from '../../../lib/records';
import { type SchemaIssue, schemaIssues } from '../../../lib/schemaIssues';
import { tvIdsMatch } from '../../identity/tvIds';
import type { IncomingMessage } from '../socketTypes';
import { foreignOrderText } from './foreignOrder';

interface AntiStormHint {
  backoffMs: number;
  retryAfterS: number;
}

export type IncomingFrame =
  | { kind: 'invalid_json' }
  | { kind: 'anti_storm'; hint: AntiStormHint }
  | { kind: 'schema_invalid'; issues: SchemaIssue[] }
  | { kind: 'foreign_tv'; messageType: string }
  | { kind: 'foreign_order'; text: string }
  | { kind: 'ok'; message: IncomingMessage; unwrapped: boolean };

export type NormalizedMessage =
  { status: 'unchanged' | 'normalized'; message: IncomingMessage } | { status: 'ignored'; message: null };

const MIN_BACKOFF_MS = 5000;
const MAX_BACKOFF_MS = 600_000;
const DEFAULT_RETRY_AFTER_S = 60;

/** What every message has; each handler checks the rest of its own. */
const EnvelopeSchema = v.looseObject({ type: v.string(), timestamp: v.exactOptional(v.string()) });

/** Decides what a text from the server is, before anything else looks at it. A screen without an id takes every message. */
export function parseIncomingFrame(raw: string, currentTvId: string): IncomingFrame {
  const parsed = parseJson(raw);
  if (parsed === undefined) return { kind: 'invalid_json' };

  const hint = detectAntiStormThrottle(parsed);
  if (hint) return { kind: 'anti_storm', hint };

  const { message: value, unwrapped } = isRecord(parsed)
    ? unwrapEventMessage(parsed)
    : { message: parsed, unwrapped: false };
  const { success, output: message, issues } = v.safeParse(EnvelopeSchema, value);
  if (!success) return { kind: 'schema_invalid', issues: schemaIssues(issues) };
  if (isForeignTvMessage(message, currentTvId)) return { kind: 'foreign_tv', messageType: message.type };
  const { type, data } = message;
  const text = namesAnother(extractMessageTvId(data), currentTvId) ? foreignOrderText(type, data) : null;
  if (text !== null) return { kind: 'foreign_order', text };
  return { kind: 'ok', message, unwrapped };
}

/** The server's answer to a screen that reconnects too fast. */
export function detectAntiStormThrottle(value: unknown): AntiStormHint | null {
  if (!isRecord(value)) return null;
  const { type, code, retry_after_s: retryAfter } = value;
  if (type !== EVENT.ERROR || code !== 'RAPID_RECONNECT_THROTTLED') return null;
  const retryAfterS = toNumber(retryAfter ?? DEFAULT_RETRY_AFTER_S);
  const backoffMs = Math.max(MIN_BACKOFF_MS, Math.min(retryAfterS * 1000, MAX_BACKOFF_MS));
  return { backoffMs, retryAfterS };
}

/** The server relays some messages whole, as the text `event` of an envelope without a type of its own. */
export function unwrapEventMessage(message: JsonObject): { message: JsonObject; unwrapped: boolean } {
  const { event, type } = message;
  if (isSet(type) || typeof event !== 'string' || !event.startsWith('{')) {
    return { message, unwrapped: false };
  }
  const inner = parseJson(event);
  if (!isRecord(inner)) return { message, unwrapped: false };
  const { event: _wrapped, ...outer } = message;
  return { message: { ...outer, ...inner }, unwrapped: true };
}

/** The one place that asks whether a message is for this screen: no handler hears of a foreign one. */
export function isForeignTvMessage(message: JsonObject, currentTvId: string): boolean {
  return namesAnother(addresseeOf(message), currentTvId);
}

/** The TV that a message names, in its envelope or in its data; many name none. */
export function addresseeOf({ tvId, tv_id, data }: JsonObject): unknown {
  return [tvId, tv_id].find(isSet) ?? extractMessageTvId(data);
}

/** The TV that a message's data names. */
export function extractMessageTvId(data: unknown): string | undefined {
  const { tvId, tv_id } = asRecord(data);
  return asText(tvId) ?? asText(tv_id);
}

export function normalizeMessageType(type: string | undefined): string {
  return (type ?? '').toLowerCase();
}

/** Gives the type its canonical form; a "success" that carries a pairing code becomes the code's own message. */
export function normalizeWebSocketMessage(message: IncomingMessage): NormalizedMessage {
  const type = normalizeMessageType(message.type);
  if (type !== EVENT.SUCCESS) return { status: 'unchanged', message: { ...message, type } };

  const data = asRecord(message.data);
  const pairingCode = asText(data['authCode']);
  if (!pairingCode) return { status: 'ignored', message: null };
  return {
    status: 'normalized',
    message: { ...message, type: EVENT.PAIRING_CODE_UPDATED, data: { ...data, pairingCode } },
  };
}

function namesAnother(addressee: unknown, currentTvId: string): boolean {
  return Boolean(currentTvId) && addressee !== undefined && !tvIdsMatch(addressee, currentTvId);
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return undefined;
  }
}

function isSet(value: unknown): boolean {
  return value !== undefined && value !== null && value !== '';
}

/** Not a number where the conversion of the value itself would fail. */
function toNumber(value: unknown): number {
  return typeof value === 'object' ? Number.NaN : Number(value);
}
