import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
  tv.device.server.answer(/^https:\/\/x\//, { body: 'film' });
});

afterEach(() => {
  vi.useRealTimers();
});

const item = (id: string, more: object = {}) => ({ id, url: `https://x/${id}.mp4`, isActive: true, ...more });
const played = () => tv.state.medias.map(({ id }) => id);

test('a pushed playlist is played and confirmed, and one that is none is refused', async () => {
  await tv.pair();
  await tv.command('medias_updated', { medias: [item('a'), item('b')], syncId: 's1' });
  await tv.command('medias_updated', { medias: 'all of them', syncId: 's2' });
  await tv.command('playlist_sync', { medias: [item('a'), item('b')], sync_id: 's3' });
  expect(played()).toEqual(['a', 'b']);
  expect(tv.heard('playlist_sync_ack').map(({ data }) => data)).toMatchObject([
    { syncId: 's1', status: 'success', mediaCount: 2 },
    { syncId: 's2', status: 'failed' },
    { syncId: 's3', status: 'success', mediaCount: 2 },
  ]);
  await tv.command('medias_updated', { medias: [item('c')], tvId: 'another' });
  expect(played()).toEqual(['a', 'b']);
  await tv.command('playlist_updated', { media: [item('c')] });
  await tv.command('media_list_response', { medias: [item('d'), { id: 'e' }] });
  expect(played()).toEqual(['d']);
  await tv.command('playlist_updated', { medias: [] });
  expect(tv.state).toMatchObject({ medias: [], tvState: 'paired' });
});

test('of playlists that follow one another closely only the last is played, and an empty one at once', async () => {
  await tv.pair();
  await tv.command('medias_updated', { medias: [item('a')] });
  const send = (medias: object[]) =>
    tv.server.send(tv.state.tvId, { type: 'medias_updated', data: { medias } });
  send([item('b')]);
  await tv.pass(199);
  send([item('c')]);
  await tv.pass(199);
  expect(played()).toEqual(['a']);
  await tv.pass(100);
  expect(played()).toEqual(['c']);
  send([item('d')]);
  send([]);
  await tv.pass(0);
  expect(played()).toEqual([]);
  await tv.pass(1000);
  expect(played()).toEqual([]);
});

test('a pushed playlist doesn’t replace the one that a notice told of right after it', async () => {
  await tv.pair();
  tv.device.server.answer(/\/api\/media$/, { body: [item('newest')] });
  tv.server.send(tv.state.tvId, { type: 'medias_updated', data: { medias: [item('older')] } });
  await tv.command('playlist_sync');
  expect(played()).toEqual(['newest']);
});

test('a playlist doesn’t make an unpaired screen count as paired', async () => {
  await tv.command('medias_updated', { medias: [item('a')] });
  await tv.command('medias_updated', { medias: [] });
  expect(tv.state).toMatchObject({ medias: [], tvState: 'waiting_pairing' });
});

test('a playlist that comes while there is no engine is played all the same, from the item on the screen', async () => {
  await tv.pair();
  await tv.command('medias_updated', { medias: ['a', 'b', 'c'].map((id) => item(id)) });
  tv.state.goToMedia(1);
  const { useTVStore } = await import('../tvStore');
  const dropEngine = () => {
    tv.state._mediaController?.dispose();
    useTVStore.setState({ _mediaController: null });
  };
  dropEngine();
  await tv.command('medias_updated', { medias: ['d', 'a', 'b'].map((id) => item(id)) });
  expect(tv.state).toMatchObject({ currentMediaIndex: 2, medias: [{ id: 'd' }, { id: 'a' }, { id: 'b' }] });
  dropEngine();
  await tv.command('medias_updated', { medias: [] });
  expect(tv.state).toMatchObject({ currentMediaIndex: 0, medias: [], tvState: 'paired' });
});

test('changes of single items reach the playlist together, and touch only what they name', async () => {
  await tv.pair();
  const list = [item('a'), item('b', { isActive: false }), item('c'), item('a')];
  await tv.command('medias_updated', { medias: list });
  const change = (action: string, media?: object) =>
    tv.server.send(tv.state.tvId, { type: 'media_status_update', data: { action, media } });
  change('media_updated', { id: 'a', title: 'first' });
  change('media_updated', { id: 'a', duration: 12 });
  change('media_activated', { id: 'b', isActive: true });
  change('media_deleted', { id: 'c' });
  change('media_added', item('d'));
  change('media_reordered', { id: 'a' });
  change('media_updated');
  expect(played()).toEqual(['a', 'c', 'a']);
  await tv.pass(1000);
  expect(played()).toEqual(['a', 'b', 'a', 'd']);
  expect(tv.state._rawMedias[0]).toMatchObject({
    type: 'video',
    title: 'first',
    duration: 12,
    displayDuration: 12,
  });
});

test('what changes just after a new playlist has come is applied to that', async () => {
  await tv.pair();
  const send = (type: string, data: object) => tv.server.send(tv.state.tvId, { type, data });
  send('media_status_update', { action: 'media_deleted', media: { id: 'a' } });
  send('medias_updated', { medias: ['a', 'b', 'c'].map((id) => item(id)) });
  await tv.pass(100);
  await tv.command('media_status_update', { action: 'media_deleted', media: { id: 'b' } });
  expect(played()).toEqual(['a', 'c']);
});

test('changes that follow one another without a pause are applied all the same', async () => {
  await tv.pair();
  await tv.command('medias_updated', { medias: [] });
  for (let n = 1; n <= 5; n += 1) {
    tv.server.send(tv.state.tvId, {
      type: 'media_status_update',
      data: { action: 'media_added', media: item(`m${n}`) },
    });
    await tv.pass(100);
  }
  expect(played()).toContain('m1');
});

test('the dashboard moves through the playlist', async () => {
  await tv.pair();
  await tv.command('medias_updated', { medias: ['a', 'b', 'c'].map((id) => item(id)) });
  const steps = [
    { action: 'next' },
    { action: 'previous' },
    { action: 'goto', mediaId: 'c' },
    { action: 'goto', mediaId: 'nowhere' },
    { action: 'goto', index: 1 },
    { action: 'explode' },
  ];
  const positions: number[] = [];
  for (const step of steps) {
    await tv.command('media_control', step);
    positions.push(tv.state.currentMediaIndex);
  }
  expect(positions).toEqual([1, 0, 2, 2, 1, 1]);
});

test('a file that the server has made anew replaces the old one, which plays until then', async () => {
  await tv.pair();
  const film = item('film', { forceDownload: true });
  await tv.command('medias_updated', { medias: [film] });
  const requests = () => tv.device.server.requests.filter(({ url }) => url === film.url).length;
  expect(requests()).toBe(1);

  const { systemEventBatcher } = await import('../../../services/telemetry/systemEventBatcher');
  const reported = vi.spyOn(systemEventBatcher, 'enqueue');
  const optimized = { forceRefresh: true, optimizedMediaId: 'film', media: [film] };
  tv.device.server.answer(film.url, { status: 500 });
  await tv.command('media_list_response', optimized);
  expect(played()).toEqual(['film']);
  expect(reported).not.toHaveBeenCalled();
  tv.device.server.answer(film.url, { body: 'a smaller film' });
  await tv.command('media_list_response', optimized);
  expect(requests()).toBe(3);
  expect(tv.state.medias).toMatchObject([{ isDownloaded: true, fileSize: 14 }]);
  expect(reported).toHaveBeenCalledExactlyOnceWith({
    eventType: 'media_optimization_received',
    subjectId: 'film',
  });
});
