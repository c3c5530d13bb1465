/*
 * Tests the StandIn from a screen's side: a memory device is connected to it in the same process,
 * and what the screen hears, gets over HTTP or sees closed is compared with what the dashboard's
 * calls should cause. connectScreen() gives the raw tools, and pairedScreen() goes on to a screen
 * with tokens. Time is faked throughout, so nothing arrives until settle() or a timer advance lets
 * it, and lifetimes of minutes pass at once.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { createMemoryDevice } from '../../src/platform/memory';
import type { SocketCloseEvent } from '../../src/platform';
import { describeService } from '../dashboard/home/describeService';
import { connectInProcess } from './inProcess';
import type { Message } from './Message';
import { StandIn } from './StandIn';

const TV_ID = 'tv_0f8fad5b-d9cb-469f-a165-70867728950e';
const API = 'https://api.quenvaris.com';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A screen that says only what the test tells it to say. */
async function connectScreen(standIn: StandIn) {
  const device = createMemoryDevice();
  connectInProcess(device, standIn);
  const heard: Message[] = [];
  const closes: SocketCloseEvent[] = [];
  const socket = device.openSocket('wss://api.quenvaris.com/ws');
  socket.onmessage = ({ data }) => void heard.push(JSON.parse(String(data)) as Message);
  socket.onclose = (event) => void closes.push(event);
  await settle();

  /** Gives what the server answers. */
  const say = async (type: string, data: object = {}) => {
    // Emptied in place, because onmessage keeps pushing into this same array. It is also what
    // say() returns, so the answer to one call must be looked at before the next call clears it.
    heard.length = 0;
    socket.send(JSON.stringify({ type, data, timestamp: new Date().toISOString() }));
    await settle();
    return heard;
  };
  // Without a token the header holds nothing after the scheme, which the service answers with 401
  // wherever it wants an owner. A body goes along with POST only, as fetch-like requests with GET
  // can't carry one.
  const request = async (method: string, path: string, { token = '', body = {} } = {}) => {
    const response = await device.http(API + path, {
      method,
      headers: { authorization: `Bearer ${token}` },
      ...(method === 'POST' && { body: JSON.stringify(body) }),
    });
    return { status: response.status, body: (await response.json()) as Record<string, unknown> };
  };
  const showCode = async () => {
    const [reply] = await say('tv_code_register', { tvId: TV_ID, device_info: DEVICE });
    return String((reply?.data as Record<string, unknown>)['authCode']);
  };
  return { heard, closes, say, request, showCode };
}

const DEVICE = { brand: 'Acme', model: 'Box 4K', platform_id: '3f9c2a7b1e5d8046' };
/**
 * Moves the clock by nothing, but runs the timers that are due and the promise callbacks waiting
 * behind them, which is how messages get across.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

/**
 * The tokens are read from the last message heard, so this works only while the conditions let the
 * pairing result travel on the socket.
 */
async function pairedScreen(standIn: StandIn) {
  const screen = await connectScreen(standIn);
  standIn.pair(await screen.showCode());
  await settle();
  const tokens = screen.heard.at(-1)?.data as { accessToken: string; refreshToken: string };
  return { ...screen, ...tokens };
}

describe('pairing', () => {
  it('answers the code typed at the dashboard with tokens on the socket, which then open the API', async () => {
    const standIn = new StandIn();
    const screen = await connectScreen(standIn);
    const code = await screen.showCode();
    expect(code).toMatch(/^\d{6}$/);
    // This code can't be hit by chance: codes are drawn from 100000 upwards.
    expect(standIn.pair('000000')).toBeNull();

    standIn.pair(code, 'Balcão');
    await settle();

    expect(screen.heard.at(-1)).toMatchObject({
      type: 'tv_code_authenticate',
      data: { success: true, tvId: expect.stringMatching(new RegExp(TV_ID, 'i')) as string },
    });
    const { accessToken } = screen.heard.at(-1)?.data as { accessToken: string };
    const playlist = await screen.request('GET', '/api/media', { token: accessToken });
    expect(playlist).toMatchObject({ status: 200, body: { scope: 'tv_playlist', data: { total: 5 } } });
    // A code is good for one pairing, since pair() clears it from the screen.
    expect(standIn.pair(code)).toBeNull();
  });

  it('keeps the result for the poll when the message is lost', async () => {
    const standIn = new StandIn();
    // On this road the tokens aren't pushed. They wait in pairing.result, where the poll finds
    // them.
    standIn.conditions.pairingRoad = 'polling';
    const screen = await connectScreen(standIn);
    const poll = () => screen.request('GET', `/api/auth/tv/pairing-result/${TV_ID}`);
    expect(await poll()).toMatchObject({ status: 410, body: { reason: 'orphan_no_active_code' } });

    const code = await screen.showCode();
    expect(await poll()).toMatchObject({ status: 200, body: { paired: false } });
    screen.heard.length = 0;
    standIn.pair(code);
    await settle();

    expect(screen.heard).toEqual([]);
    const result = await poll();
    expect(result).toMatchObject({ status: 200, body: { paired: true, tvId: TV_ID } });
    expect(await screen.say('authenticate', { token: result.body['accessToken'] })).toMatchObject([
      { type: 'authenticate_response', data: { success: true } },
      { type: 'tv_code_authenticate', data: { success: true, isReconnection: true, screenLocked: false } },
    ]);
    // The poll alone didn't use up the result. Authenticating did: once the access token was
    // accepted the result was dropped, and the pairing itself is what is left to tell.
    expect(await poll()).toMatchObject({ status: 410, body: { reason: 'already_paired' } });
  });

  it('refuses a code after five minutes', async () => {
    const standIn = new StandIn();
    const code = await (await connectScreen(standIn)).showCode();
    // One millisecond past the lifetime of 300,000. At exactly 300,000 the code would still pair,
    // as only an earlier expiry is turned down.
    vi.setSystemTime(Date.now() + 300_001);
    expect(standIn.pair(code)).toBeNull();
  });
});

describe('tokens', () => {
  const REFRESH = '/api/auth/tv/refresh-token';

  it('are renewed once for each refresh token', async () => {
    const screen = await pairedScreen(new StandIn());
    const body = { refresh_token: screen.refreshToken, tv_id: TV_ID };
    const renewed = await screen.request('POST', REFRESH, { body });
    expect(renewed.status).toBe(200);
    // The first renewal raised the pairing's bundles from 1 to 2, and the old token still says 1.
    // Below, the wrong tv_id is refused before anything is issued, so the token of bundle 2 stays
    // good for the last request.
    expect((await screen.request('POST', REFRESH, { body })).status).toBe(401);
    const next = { refresh_token: String(renewed.body['refreshToken']), tv_id: TV_ID };
    expect(
      (await screen.request('POST', REFRESH, { body: { ...next, tv_id: 'tv_somebody-else' } })).status,
    ).toBe(401);
    expect((await screen.request('POST', REFRESH, { body: next })).status).toBe(200);
  });

  it('expire by the clock and on demand', async () => {
    const standIn = new StandIn();
    const screen = await pairedScreen(standIn);
    // Sets oldestBundle to 2 while the screen holds bundle 1. The refresh token isn't touched by
    // this, and the bundle that it brings is number 2, which passes again.
    standIn.expireAccessToken(TV_ID);
    expect(await screen.say('heartbeat', { token: screen.accessToken })).toMatchObject([
      { type: 'token_expired' },
    ]);

    const body = { refresh_token: screen.refreshToken, tv_id: TV_ID };
    const token = String((await screen.request('POST', REFRESH, { body })).body['accessToken']);
    expect((await screen.request('GET', '/api/media', { token })).status).toBe(200);
    // Expiry is cut down to whole seconds, so the token is past by the end of its lifetime at the
    // latest; the extra second is margin.
    vi.setSystemTime(Date.now() + standIn.conditions.accessTokenS * 1000 + 1000);
    expect((await screen.request('GET', '/api/media', { token })).status).toBe(401);
  });

  it('are known again after a restart, until the screen is removed', async () => {
    const { accessToken: token } = await pairedScreen(new StandIn());
    // The second service knows nothing of the first one's pairing. It rebuilds screen and pairing
    // from the claims in the token.
    const restarted = new StandIn();
    const screen = await connectScreen(restarted);
    expect(await screen.say('authenticate', { token })).toMatchObject([
      { data: { success: true } },
      { data: { isReconnection: true } },
    ]);

    restarted.remove(TV_ID);
    await settle();
    expect(screen.heard.at(-1)?.type).toBe('tv_unpaired');
    // Removal is remembered by the pairing's id and looked up before the screen is, hence 410 with
    // a reason and not a plain 401.
    expect(await screen.request('GET', '/api/media', { token })).toMatchObject({
      status: 410,
      body: { detail: { unpaired: true } },
    });
    await screen.say('heartbeat', { token });
    expect(screen.closes).toMatchObject([{ code: 4001, reason: 'tv_unpaired' }]);
  });

  it('come back to a device that has lost its memory', async () => {
    const screen = await pairedScreen(new StandIn());
    const recover = (device: object) =>
      screen.request('POST', '/api/auth/tv/recover-by-device', { body: device });
    expect(await recover(DEVICE)).toMatchObject({ status: 200, body: { tvId: TV_ID, recoveryCount: 1 } });
    // One differing fact is enough to make it another device.
    expect((await recover({ ...DEVICE, platform_id: 'another-device' })).status).toBe(404);
  });
});

it('keeps what screens report, by kind and with a bound', async () => {
  const standIn = new StandIn();
  const screen = await pairedScreen(standIn);
  const path = '/api/metrics/play/batch';
  const body = { events: [{ mediaId: 'amostra-1', viewTimeSec: 8, status: 'completed' }] };
  expect((await screen.request('POST', path, { body })).status).toBe(401);
  await screen.request('POST', path, { body, token: screen.accessToken });
  // These 30 and the one inside the batch make a count of 31, of which the newest 10 are kept. The
  // batch is unpacked, so its event is filed under its own type and comes first.
  for (let second = 1; second <= 30; second++) await screen.say('media_playing', { second });
  await screen.say('batch_events', { events: [{ type: 'media_playing', data: { second: 31 } }] });

  const batches = standIn.reports.of(path);
  expect(batches).toMatchObject({ count: 1, latest: [{ tvId: TV_ID }] });
  expect(batches.latest[0]?.body).toEqual(body);
  const { count, latest } = standIn.reports.of('media_playing');
  expect([count, latest.length, latest[0]?.body]).toEqual([31, 10, { second: 31 }]);
});

it('tells a screen of its changed playlist, and gives it when asked', async () => {
  const standIn = new StandIn();
  const screen = await pairedScreen(standIn);
  expect(standIn.changePlaylist(TV_ID, 'amostra-2', 'remove')).toBe(true);
  // Nothing is left to remove the second time, and false says so.
  expect(standIn.changePlaylist(TV_ID, 'amostra-2', 'remove')).toBe(false);
  await settle();
  const medias = [{ id: 'amostra-1' }, { id: 'amostra-3' }, { id: 'amostra-4' }, { id: 'amostra-5' }];
  expect(screen.heard.at(-1)).toMatchObject({ type: 'medias_updated', data: { medias } });
  const answer = await screen.request('GET', '/api/media', { token: screen.accessToken });
  expect(answer.body).toMatchObject({ data: { media: medias } });
});

it('remembers after a restart what the owner has made of a screen', async () => {
  const notes = new Map<string, string>();
  const standIn = new StandIn(undefined, notes);
  const screen = await connectScreen(standIn);
  standIn.pair(await screen.showCode(), 'Balcão');
  standIn.changePlaylist(TV_ID, 'amostra-2', 'remove');
  const restarted = new StandIn(undefined, notes);
  // Settings are recalled from the notes when the service first takes up a screen, and asking for
  // a code makes it do that. Both services share the one map, as a restarted one would share its
  // storage.
  await (await connectScreen(restarted)).showCode();
  expect(restarted.screens.find(TV_ID)).toMatchObject({
    name: 'Balcão',
    playlist: [{ id: 'amostra-1' }, { id: 'amostra-3' }, { id: 'amostra-4' }, { id: 'amostra-5' }],
  });
});

describe('trouble', () => {
  it('lasts until the conditions recover', async () => {
    const standIn = new StandIn();
    const screen = await pairedScreen(standIn);
    const ask = () => screen.request('GET', '/api/media', { token: screen.accessToken });

    standIn.conditions.failWith = 503;
    expect((await ask()).status).toBe(503);
    // failWith is still 503 here, so the 429 shows that throttling goes before it. The conditions
    // pile up until recover().
    standIn.conditions.throttleS = 30;
    expect((await ask()).status).toBe(429);
    const throttled = await connectScreen(standIn);
    expect(throttled.heard).toMatchObject([{ code: 'RAPID_RECONNECT_THROTTLED', retry_after_s: 30 }]);
    expect(throttled.closes).toMatchObject([{ code: 4429 }]);

    standIn.conditions.reachability = 'silent';
    expect(await screen.say('ping')).toEqual([]);
    standIn.conditions.reachability = 'refuse';
    await expect(ask()).rejects.toThrow('Network request failed');
    expect((await connectScreen(standIn)).closes).toMatchObject([{ code: 1006, wasClean: false }]);

    standIn.conditions.reachability = 'hang';
    // Unlike a refused connection, this one stays undecided: no close at first, then 1006 once 30
    // seconds have gone by.
    const waiting = await connectScreen(standIn);
    expect(waiting.closes).toEqual([]);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(waiting.closes).toMatchObject([{ code: 1006 }]);

    standIn.recover();
    expect((await ask()).status).toBe(200);
    // The first screen's socket has outlived all the trouble, which hit only new connections and
    // the answers.
    expect(await screen.say('ping')).toMatchObject([{ type: 'pong' }]);
    standIn.forgetConnections();
    expect(await screen.say('ping')).toEqual([]);
    // Forgotten isn't closed: the screen gets no answer and no close event, so it can't tell from
    // the socket that the server has let go.
    expect(screen.closes).toEqual([]);
  });

  it('leaves no timer behind when the connections are gone', async () => {
    const standIn = new StandIn();
    const screen = await pairedScreen(standIn);
    standIn.flood(1000, 60);
    // Clears the pairing messages, so that the 1000 counted below come from the flood alone.
    screen.heard.length = 0;
    await vi.advanceTimersByTimeAsync(1000);
    expect(screen.heard).toHaveLength(1000);
    standIn.drop();
    await settle();
    expect(screen.closes).toMatchObject([{ code: 1006 }]);
    // The drop comes long before the flood would have run out, so a timer still held for it or for
    // the connection would be counted here.
    expect(vi.getTimerCount()).toBe(0);
  });
});

it('shows a log as lines, the newest first, and other reports as they came', () => {
  const standIn = new StandIn();
  // The expected text has {"n":1} but no _boot, so that field is left out of the printed line.
  const line = { timestamp: new Date().toISOString(), level: 'info', tag: 'APP', data: { _boot: 'b', n: 1 } };
  const logs = ['first', 'second'].map((message) => ({ ...line, message }));
  standIn.reports.add('a log', TV_ID, { logs });
  standIn.reports.add('a report', TV_ID, { logs: ['odd'] });
  // Reports sorts its kinds by name, which puts "a log" before "a report". The second body has
  // logs too, but a bare string is no log line, so it is shown as JSON.
  const [log, report] = describeService(standIn).reports;
  expect(log?.text).toMatch(/^\S+ info {2}APP: second {"n":1}\n\S+ info {2}APP: first {"n":1}$/);
  expect(JSON.parse(report?.text ?? '')).toEqual({ logs: ['odd'] });
});
