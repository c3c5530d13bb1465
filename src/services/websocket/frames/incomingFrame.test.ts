import { describe, expect, test } from 'vitest';

import { framePreview } from './frameLogging';
import { normalizeWebSocketMessage, parseIncomingFrame } from './incomingFrame';

const parse = (frame: unknown, currentTvId = 'tv-1') =>
  parseIncomingFrame(typeof frame === 'string' ? frame : JSON.stringify(frame), currentTvId);

test.each([
  ['invalid_json', 'not json'],
  ['schema_invalid', 'null'],
  ['schema_invalid', '42'],
  ['schema_invalid', [{ type: 'ping' }]],
  ['schema_invalid', { data: {} }],
  ['schema_invalid', { type: 'ping', timestamp: 5 }],
  ['schema_invalid', { type: 'ping', timestamp: null }],
  ['schema_invalid', { event: '{broken' }],
  ['foreign_tv', { type: 'ping', tvId: 'tv-2' }],
  ['ok', { type: 'ping', tvId: '', tv_id: ' TV-1' }],
  ['foreign_tv', { type: 'ping', data: { tvId: '', tv_id: 'tv-2' } }],
  ['ok', { type: 'ping', tvId: 'tv-1', data: { tvId: 'tv-2' } }],
  ['foreign_order', { type: 'MEDIAS_UPDATED', tvId: 'tv-1', data: { tv_id: 'tv-2' } }],
  ['foreign_order', { type: 'tv_unpaired', tvId: 'tv-1', data: { tvId: 'tv-2' } }],
  ['ok', { type: 'medias_updated', tvId: 'tv-1', data: { tvId: 'TV-1' } }],
  ['foreign_order', { type: 'tv_code_authenticate', tvId: 'tv-1', data: { tvId: 'tv-2' } }],
  ['ok', { type: 'tv_code_authenticate', tvId: 'tv-1', data: { tvId: 'tv-2', isReconnection: true } }],
  ['ok', { type: 'ping', data: [] }],
])('%s: %j', (kind, frame) => {
  expect(parse(frame)).toMatchObject({ kind });
});

test('a screen without an id takes every message', () => {
  expect(parse({ type: 'ping', tvId: 'tv-2' }, '')).toMatchObject({ kind: 'ok' });
});

test('a message that travels as text comes out with the keys of its envelope, its own first', () => {
  const inner = { type: 'medias_updated', data: [1], from: 'inner' };
  expect(parse({ requestId: 'r', from: 'outer', event: JSON.stringify(inner) })).toEqual({
    kind: 'ok',
    unwrapped: true,
    message: { requestId: 'r', ...inner },
  });
  const typed = { type: 'heartbeat', event: JSON.stringify(inner) };
  expect(parse(typed)).toEqual({ kind: 'ok', unwrapped: false, message: typed });
});

describe('the throttle frame', () => {
  test.each([
    [undefined, 60_000],
    [null, 60_000],
    [1, 5000],
    ['90', 90_000],
    [3600, 600_000],
    ['soon', Number.NaN],
    [{ valueOf: null, toString: null }, Number.NaN],
  ])('retry_after_s %j asks for %d ms', (retry_after_s, backoffMs) => {
    const frame = { type: 'error', code: 'RAPID_RECONNECT_THROTTLED', tvId: 'tv-2', retry_after_s };
    expect(parse(frame)).toMatchObject({ kind: 'anti_storm', hint: { backoffMs } });
  });

  test('any other error is an ordinary message', () => {
    expect(parse({ type: 'error', code: 'OTHER' })).toMatchObject({ kind: 'ok' });
  });
});

test('a "success" that carries a pairing code becomes the code’s message, any other is ignored', () => {
  const normalize = (type: string, data?: unknown) => normalizeWebSocketMessage({ type, data });
  expect(normalize('SUCCESS', { authCode: '123456', ttl: 300 })).toEqual({
    status: 'normalized',
    message: { type: 'pairing_code_updated', data: { authCode: '123456', ttl: 300, pairingCode: '123456' } },
  });
  for (const data of [undefined, { authCode: '' }, ['authCode']]) {
    expect(normalize('success', data)).toEqual({ status: 'ignored', message: null });
  }
  expect(normalize('MEDIAS_UPDATED')).toMatchObject({
    status: 'unchanged',
    message: { type: 'medias_updated' },
  });
});

test('the log’s glimpse of a frame shows no token, and no mark of the screen or its device', () => {
  const device_info = {
    device_bind: 'b1nd',
    platform_id: 'andr0id',
    deviceBind: 'b1nd',
    androidId: 'andr0id',
  };
  const secrets = { access_token: 'eyJ.a/b.c', refreshToken: 'r3fr3sh', tvId: 'tv-77', tv_id: 'tv-77' };
  const escaped = '{"token":"a\\/b\\/c-end","type":5}';
  const frames = [
    JSON.stringify(secrets),
    JSON.stringify({ device_info }),
    JSON.stringify({ event: JSON.stringify(secrets) }),
    JSON.stringify({ error: `Refused: ${JSON.stringify({ data: { device_info } })}` }),
    JSON.stringify({ token: { value: 'r3fr3sh', of: { a: 1 }, and: 'r3fr3sh' } }),
    `Refused: {'device_bind': 'b1nd', "jwt": "eyJhbGciOiJIUzI1NiJ9.e30.x"}`,
    `{"x":"${'.'.repeat(150)}","access_token":"eyJhbGciOiJIUzI1NiJ9.${'s'.repeat(200)}"}`,
    escaped,
  ];
  for (const raw of frames) expect(framePreview(raw)).not.toMatch(/eyJ|r3fr|tv-77|-end|b1nd|andr0id/);
  expect(framePreview(escaped)).toBe('{"token":"***","type":5}');
  expect(framePreview('x'.repeat(500))).toHaveLength(200);
});
