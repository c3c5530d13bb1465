import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
});

afterEach(() => {
  vi.useRealTimers();
});

test('a screen that is told of its removal in several ways is reset once', async () => {
  await tv.pair();
  const { tvId } = tv.state;
  const logged = vi.spyOn(console, 'log');
  tv.server.send(tvId, { type: 'tv_remove_request' });
  tv.server.remove(tvId);
  tv.server.close(4001, 'tv_unpaired');
  await tv.pass(30_000);
  const resets = logged.mock.calls.filter(([line]) =>
    String(line).includes('Iniciando factory reset completo'),
  );
  expect(resets).toHaveLength(1);
  expect(tv.state).toMatchObject({ authenticated: false, removalInProgress: false });
  expect(tv.showsGoodCode).toBe(true);
});

test('a screen that is removed while it still waits for its first playlist gets nothing of it any more', async () => {
  const { tvId } = tv.state;
  tv.server.sendPlaylist(tvId, { isEmpty: true });
  await tv.pair();
  tv.server.remove(tvId);
  await tv.pass(2000);
  const fetched = vi.spyOn(tv.state, 'refreshMediasNow');
  await tv.pass(60_000);
  expect(fetched).not.toHaveBeenCalled();
  expect(tv.state).toMatchObject({ authenticated: false, tvState: 'waiting_pairing' });
});

test.each([
  ['another id takes that id', () => 'tv_11111111-1111-4111-8111-111111111111'],
  ['another spelling of its id takes that', (tvId: string) => tvId.toUpperCase().replace('TV_', 'tv_')],
])('a screen that the server knows by %s', async (_, idOf) => {
  await tv.pair();
  const { tvId } = tv.state;
  const known = idOf(tvId);
  const data = { success: false, error: 'tv_id_mismatch', jwt_tv_id: known };
  const refuse = async () => {
    tv.server.connections(tvId)[0]?.send({ type: 'authenticate_response', data });
    await tv.pass(1000);
    return tv.heard('authenticate').length;
  };
  const heard = tv.heard('authenticate').length;
  expect(await refuse()).toBe(heard + 1);
  expect(tv.heard('authenticate').at(-1)).toMatchObject({ data: { token: tv.state.token } });
  // A server that says it again and again doesn't get as many answers.
  expect(await refuse()).toBe(heard + 1);
  expect(tv.state).toMatchObject({ authenticated: true, tvId: known });
});
