import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { HttpService } from './httpService';

const API = 'https://api.quenvaris.com';

let server: MemoryDevice['server'];
let http: HttpService;
let owner: { token: string | null };
let calls: string[];
let warnings: string[];

beforeEach(() => {
  ({ server } = createMemoryDevice());
  owner = { token: null };
  http = new HttpService(server.send, owner, API);
  calls = [];
  http.setOnUnauthorized(() => calls.push('unauthorized'));
  http.setOnTvGone((reason) => calls.push(`gone: ${reason}`));
  warnings = [];
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockImplementation((line: string) => void warnings.push(line));
});

afterEach(() => {
  vi.useRealTimers();
});

test('requests carry the held token, or the one that the caller brings', async () => {
  server.answer(/.*/, { body: 'ok' });
  await http.request('/a', { headers: { Authorization: 'Bearer mine' } });
  owner.token = 'held';
  await http.postJson('/b', { n: 1 }, { headers: { Authorization: 'Bearer mine', 'X-Extra': '1' } });
  await http.request(`${API}/c`);
  await http.request('/d', { isAnonymous: true });

  expect(server.requests).toMatchObject([
    { url: `${API}/a`, method: 'GET', headers: { authorization: 'Bearer mine' } },
    {
      url: `${API}/b`,
      method: 'POST',
      body: '{"n":1}',
      headers: { authorization: 'Bearer held', 'x-extra': '1', 'content-type': 'application/json' },
    },
    { url: `${API}/c`, headers: { authorization: 'Bearer held' } },
    { url: `${API}/d` },
  ]);
  expect(server.requests.at(-1)?.headers).not.toHaveProperty('authorization');
});

test('another host sees no token and decides nothing', async () => {
  owner.token = 'held';
  const strangers = ['https://cdn.example.com/a', `${API}.example.com/a`, `${API}:8443/a`, '@example.com/a'];
  for (const status of [401, 403, 410]) {
    server.answer(/.*/, { status, body: { unpaired: true } });
    for (const url of strangers) await expect(http.request(url)).rejects.toThrow(`HTTP ${status}`);
  }
  expect(server.requests.filter(({ headers }) => 'authorization' in headers)).toEqual([]);
  expect(calls).toEqual([]);
});

test('a portal’s page doesn’t end the token', async () => {
  owner.token = 'held';
  // A shop's network answers like this to whoever hasn't logged in.
  server.answer(`${API}/a`, { status: 403, statusText: 'Forbidden', body: '<html>Entre no WiFi</html>' });
  await expect(http.request('/a')).rejects.toMatchObject({ status: 403, isFromApi: false });
  expect(calls).toEqual([]);
});

test.each([
  [401, { detail: 'Invalid token' }, 'unauthorized'],
  [410, { unpaired: true, reason: 'tv_unpaired' }, 'gone: tv_unpaired'],
])('a %i counts for the token that the screen has by then', async (status, body, call) => {
  for (const [before, after] of [
    ['old', 'new'],
    [null, 'new'],
  ]) {
    owner.token = before ?? null;
    server.answer(`${API}/a`, () => {
      owner.token = after ?? null;
      return { status, body };
    });
    await expect(http.request('/a')).rejects.toThrow(`HTTP ${status}`);
    expect(calls).toEqual([]);
  }
  server.answer(`${API}/a`, { status, body });
  await expect(http.request('/a')).rejects.toMatchObject({ status, isFromApi: true });
  expect(calls).toEqual([call]);
});

test.each([
  [{ unpaired: true }, 'gone: tv_gone_410'],
  [{ unpaired: true, reason: 'removed' }, 'gone: removed'],
  [{ detail: { unpaired: true } }, 'gone: tv_gone_410'],
  [{ unpaired: true, detail: { unpaired: false } }, undefined],
  [{ unpaired: 'true' }, undefined],
  ['<html>', undefined],
  ['', undefined],
])('410 with %j tells %s', async (body, call) => {
  server.answer(`${API}/a`, { status: 410, body });
  await expect(http.request('/a')).rejects.toThrow('HTTP 410');
  expect(calls).toEqual(call ? [call] : []);
});

test('the answer is what its type says', async () => {
  server.answer(`${API}/json`, { body: { a: 1 } });
  server.answer(`${API}/text`, { body: '{"a":1}', headers: { 'content-type': 'text/plain' } });
  server.answer(`${API}/none`, { status: 204 });
  expect(await http.request('/json')).toEqual({ a: 1 });
  expect(await http.request('/text')).toBe('{"a":1}');
  expect(await http.request('/none')).toEqual({});
});

test('a request ends after 30 seconds or with the network', async () => {
  vi.useFakeTimers();
  server.hang(`${API}/slow`);
  const slow = expect(http.request('/slow')).rejects.toThrow(/aborted/i);
  await vi.advanceTimersByTimeAsync(30_000);
  await slow;

  server.isReachable = false;
  await expect(http.request('/slow')).rejects.toThrow(/network request failed/i);
  expect(vi.getTimerCount()).toBe(0);
});

const item = { id: 'media-0001', title: 'Oferta' };
const envelope = { hasMore: false, limit: 50, page: 1, total: 1 };

test.each([
  [{ scope: 'tv_playlist', data: { ...envelope, media: [item] } }, [item], []],
  [{ data: { ...envelope, media: [item] } }, [item], ['Unexpected scope for TV playlist endpoint']],
  [[item], [item], ['TV playlist envelope failed contract validation']],
  [{ data: { medias: [item] } }, [item], ['TV playlist envelope failed contract validation']],
  [{ medias: [], items: [item] }, [], ['TV playlist envelope failed contract validation']],
])('the playlist in %j is found', async (body, items, expected) => {
  server.answer(`${API}/api/media`, { body });
  expect(await http.getMediaList()).toEqual(items);
  expect(warnings.map((line) => /\[HTTP\] ([^{]+) /.exec(line)?.[1])).toEqual(expected);
});

test('items that break the contract are kept, and the first three are named', async () => {
  const broken = [{ id: 'media-0002', url: 5 }, null, { id: 7 }, {}];
  server.answer(`${API}/api/media`, { body: { media: [item, ...broken] } });
  expect(await http.getMediaList()).toEqual([item, ...broken]);

  const [, first, , third, summary, ...more] = warnings;
  expect(first).toContain('{"id":"media-00","issues":"url: ');
  expect(third).toContain('{"id":"7",');
  expect(summary).toContain('Media contract validation summary {"total":5,"valid":1,"invalid":4}');
  expect(more).toEqual([]);
});

test('an answer without a playlist is a failure, not an empty playlist', async () => {
  server.answer(`${API}/api/media`, { body: '<html>Entre no WiFi</html>' });
  await expect(http.getMediaList()).rejects.toThrow(
    'Resposta inválida do servidor: esperado array, recebido string',
  );
  expect(warnings).toEqual([expect.stringContaining('Unable to extract media array from response')]);
});

test.each([
  ['playlist', '/api/media', () => http.getMediaList()],
  ['price table', '/api/tvs/tv/price-table', () => http.getPriceTable('t1')],
  ['layout', '/api/tvs/tv/editor/layout', () => http.getEditorLayout('t1')],
])('a %s in an answer that says it has failed is none', async (_, path, get) => {
  const empty = { data: { ...envelope, media: [] }, priceTableId: 'p1', tvId: 't1', schemaData: null };
  server.answer(API + path, { body: { success: false, message: 'Sem banco de dados', ...empty } });
  await expect(get()).rejects.toThrow('Sem banco de dados');
});

test('the price table has its sections in the order of the answer', async () => {
  const table = { priceTableId: 'p1', tvId: 't1', name: 'Açougue', updatedAt: '2025-03-01T12:00:00Z' };
  const url = `${API}/api/tvs/tv/price-table`;
  server.answer(url, { body: { ...table, sections: { pork: [{ id: 'a' }], bovine: [], other: null } } });
  expect(await http.getPriceTable('t1')).toEqual({
    id: 'p1',
    tvId: 't1',
    name: 'Açougue',
    updatedAt: '2025-03-01T12:00:00Z',
    sections: [
      { sectionType: 'pork', items: [{ id: 'a' }] },
      { sectionType: 'bovine', items: [] },
      { sectionType: 'other', items: [] },
    ],
  });

  const sections = [{ sectionType: 'pork', items: [{ id: 'a' }], icon: 'x' }];
  server.answer(url, { body: { ...table, sections } });
  expect((await http.getPriceTable('t1')).sections).toEqual(sections);

  server.answer(url, { body: { ...table, priceTableId: '' } });
  await expect(http.getPriceTable('t1')).rejects.toThrow('Invalid price table response');
});

test.each([
  [{ schemaData: { a: 1 }, schema_data: { b: 2 } }, { a: 1 }],
  [{ schema_data: { b: 2 } }, { b: 2 }],
  [{ schemaData: null }, null],
  [{ schema_data: null }, null],
  [{ tvId: 't1' }, null],
  [undefined, null],
])('the layout in %j is %j', async (body, layout) => {
  server.answer(`${API}/api/tvs/tv/editor/layout`, body ? { body } : { status: 204 });
  expect(await http.getEditorLayout('t1')).toEqual(layout);
});

test.each([{}, '<html>Wi-Fi</html>'])('%j doesn’t say that there is no layout', async (body) => {
  server.answer(`${API}/api/tvs/tv/editor/layout`, { body });
  await expect(http.getEditorLayout('t1')).rejects.toThrow('Invalid editor layout response');
});
