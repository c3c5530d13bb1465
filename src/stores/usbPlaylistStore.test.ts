import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Sticks } from './tv/testing/Sticks';
import { Television } from './tv/testing/Television';
import type { USBPlaylistStore } from './usbPlaylistStore';

let tv: Television;
let sticks: Sticks;

const usb = async (): Promise<USBPlaylistStore> =>
  (await import('./usbPlaylistStore')).useUSBPlaylistStore.getState();

const playing = async () => (await usb()).playlist.map(({ path }) => path);

/** As somebody with a remote control does. */
const choose = async (...ids: number[]) => {
  await (await usb()).openModal();
  await tv.pass(100);
  const { medias, toggleMediaSelection, startPlaylist } = await usb();
  ids.forEach((index) => toggleMediaSelection(medias[index]?.id ?? ''));
  startPlaylist();
  await tv.pass(100);
};

/** What the dashboard hears of what is to be seen. */
const report = async () => {
  await tv.pass(60_000);
  const { data } = tv.heard('heartbeat').at(-1) ?? {};
  return data;
};

const filmOf = (prefix: string) => [...tv.films.open].find(({ film }) => film?.source.startsWith(prefix));

/** The account's film runs, and has done so for a moment. */
const awaitFilm = async () => {
  await vi.waitUntil(async () => {
    await tv.pass(1000);
    return tv.films.playing.length > 0;
  });
  await tv.pass(5000);
};

/** In seconds, as the proofs of play tell them. */
const viewTimes = () =>
  [...tv.server.reports.of('/api/metrics/play/batch').latest]
    .reverse()
    .flatMap(({ body }) => (body as { events: { viewTimeSec: number }[] }).events)
    .map(({ viewTimeSec }) => viewTimeSec);

const showsAccount = () => tv.films.open.size > 0;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  tv = new Television();
  sticks = new Sticks(tv);
  sticks.provide();
  await tv.start();
  await tv.pair();
  await tv.pass(60_000);
});

afterEach(() => {
  vi.useRealTimers();
});

test('what was chosen plays in its order, and nothing of the account is seen, heard or reported', async () => {
  await sticks.plug('/usb/A', ['b.jpg', 'a.jpg', 'c.mp4']);
  expect(await report()).toMatchObject({ operational_state: 'PLAYING' });
  await choose(1, 0);
  expect(await playing()).toEqual(['/usb/A/b.jpg', '/usb/A/a.jpg']);
  expect(tv.text).toContain('LOCAL1/2');
  expect(showsAccount()).toBe(false);
  expect(await report()).toMatchObject({ operational_state: 'IDLE', current_mediaId: null });

  // Reports gather before they are sent.
  await tv.pass(600_000);
  const begun = tv.server.reports.of('media_playing').count;
  await tv.pass(600_000);
  expect(tv.server.reports.of('media_playing').count).toBe(begun);

  await sticks.pull('/usb/A');
  expect(showsAccount()).toBe(true);
  expect(tv.text).toContain('Fechando em 5s...');
  await tv.pass(6000);
  expect(tv.text).toBe('');
  await tv.pass(600_000);
  expect(tv.server.reports.of('media_playing').count).toBeGreaterThan(begun + 5);
  expect(await report()).toMatchObject({ operational_state: 'PLAYING' });
});

test('it plays again after the night, on whichever path its stick is then, and beside others', async () => {
  await sticks.plug('/usb/A', ['a.jpg', 'pasta/b.jpg']);
  await choose(0, 1);
  sticks.inside.clear();
  sticks.inside.set('/usb/0', ['a.jpg']).set('/usb/B', ['a.jpg', 'pasta/b.jpg']);
  await tv.restart();
  expect(await playing()).toEqual(['/usb/B/a.jpg', '/usb/B/pasta/b.jpg']);

  // A restart that doesn't come must not cost the shop its pictures either.
  const { rest, goOn } = await usb();
  rest();
  await tv.pass(60_000);
  expect(showsAccount()).toBe(true);
  goOn();
  await tv.pass(100);
  expect(await playing()).toHaveLength(2);
});

test('what was merely ticked never starts by itself', async () => {
  await sticks.plug('/usb/A', ['a.jpg']);
  await (await usb()).openModal();
  (await usb()).selectAll();
  (await usb()).closeModal();
  await sticks.plug('/usb/B', ['b.jpg']);
  await sticks.pull('/usb/A');
  await sticks.plug('/usb/A', ['a.jpg']);
  await tv.pass(600_000);
  expect(await playing()).toEqual([]);
});

test('the stick that plays is missed also while another one is chosen, and by televisions that say nothing', async () => {
  await sticks.plug('/usb/A', ['a.jpg', 'b.jpg']);
  await choose(0, 1);
  await sticks.plug('/usb/B', ['c.jpg']);
  await (await usb()).openModal();
  await (await usb()).selectDevice({ path: '/usb/B', label: 'B' });
  await sticks.pull('/usb/A');
  expect(await playing()).toEqual([]);
  expect((await usb()).selectedDevice?.path).toBe('/usb/B');

  await sticks.plug('/usb/A', ['a.jpg', 'b.jpg']);
  await tv.pass(2000);
  expect(await playing()).toHaveLength(2);
  sticks.inside.delete('/usb/A');
  await tv.pass(41_000);
  expect(await playing()).toEqual([]);
});

test('a loose contact is announced once, and has to hold for longer each time before it plays again', async () => {
  await sticks.plug('/usb/A', ['a.jpg']);
  await choose(0);
  const notices: boolean[] = [];
  for (let touch = 0; touch < 5; touch += 1) {
    await sticks.pull('/usb/A');
    notices.push(tv.text.includes('USB Desconectado'));
    await sticks.plug('/usb/A', ['a.jpg']);
    await tv.pass(2000);
  }
  expect(notices).toEqual([true, false, false, false, false]);
  expect(await playing()).toEqual([]);
  await tv.pass(32_000);
  expect(await playing()).toEqual(['/usb/A/a.jpg']);
});

test('the only decoder goes to the film of a stick, which is heard when it is seen', async () => {
  await sticks.plug('/usb/A', ['a.mp4']);
  await awaitFilm();
  const [below = ''] = tv.films.playing;
  await choose(0);
  expect(tv.films.painted).toEqual([below]);
  await vi.waitUntil(async () => {
    await tv.pass(10);
    const film = filmOf('file:///usb/');
    expect(film?.status).not.toBe('error');
    expect(film?.heardVolume ?? 0).toBe(film && (await usb()).isPlaylistSeen ? 1 : 0);
    return film?.heardVolume === 1;
  });
  expect(tv.films.painted).toEqual(['file:///usb/A/a.mp4']);
});

test.each(['broken', 'unseen'] as const)(
  'films that none can show (%s) never take the screen, and are tried again when a stick comes',
  async (trouble) => {
    await awaitFilm();
    tv.films.troubles.set('/usb/', trouble);
    await sticks.plug('/usb/A', ['a.mp4', 'b.mp4']);
    await choose(0, 1);
    const stood = tv.films.painted;
    while ((await usb()).isPlaylistActive) {
      await tv.pass(100);
      expect([tv.films.painted, filmOf('file:///usb/')?.heardVolume ?? 0]).toEqual([stood, 0]);
    }
    await tv.pass(1000);
    expect(tv.films.playing).toEqual(stood);
    // What stood there meanwhile wasn't played.
    await tv.pass(120_000);
    expect(viewTimes()).toEqual([60, 6, 60]);
    tv.films.troubles.clear();
    await tv.pass(3_600_000);
    expect(await playing()).toEqual([]);
    expect(await report()).toMatchObject({ operational_state: 'PLAYING' });
    await sticks.plug('/usb/B', ['c.jpg']);
    await tv.pass(1000);
    expect(await playing()).toHaveLength(2);
  },
);

test('it plays on when the disk answers late, but not on the screen of the next owner', async () => {
  await sticks.plug('/usb/A', ['a.jpg']);
  await choose(0);
  const startWithBusyDisk = () =>
    tv.restart(() => tv.device.storage.fail('get', { only: '@quenvaris:usb_playlist' }));
  await startWithBusyDisk();
  expect(await playing()).toEqual([]);
  tv.device.storage.heal();
  await tv.pass(60_000);
  expect(await playing()).toHaveLength(1);

  await startWithBusyDisk();
  tv.server.remove(tv.state.tvId);
  await tv.pass(10_000);
  tv.device.storage.heal();
  await tv.pair();
  await tv.pass(600_000);
  expect(await playing()).toEqual([]);
});

test('that a stick has gone is told also when the others can’t be listed', async () => {
  await sticks.plug('/usb/A', ['a.jpg']);
  await choose(0);
  sticks.isCountable = false;
  await sticks.pull('/usb/A');
  expect(tv.text).toContain('USB Desconectado');
});

test('a film that fails for a moment plays on, and a stick that was pulled in silence is found again', async () => {
  await sticks.plug('/usb/A', ['a.mp4']);
  tv.films.troubles.set('/usb/', 'broken');
  await choose(0);
  await tv.pass(5000);
  tv.films.troubles.clear();
  await tv.pass(60_000);
  expect(await playing()).toEqual(['/usb/A/a.mp4']);

  for (let time = 0; time < 2; time += 1) {
    sticks.inside.clear();
    tv.films.troubles.set('/usb/', 'broken');
    await tv.pass(80_000);
    expect(await playing()).toEqual([]);
    tv.films.troubles.clear();
    sticks.inside.set('/usb/A', ['a.mp4']);
    await tv.pass(600_000);
    expect(await playing()).toEqual(['/usb/A/a.mp4']);
  }
  // Somebody opens the dialog, which finds it gone.
  sticks.inside.clear();
  await (await usb()).openModal();
  expect(await playing()).toEqual([]);
  (await usb()).closeModal();
  sticks.inside.set('/usb/A', ['a.mp4']);
  await tv.pass(600_000);
  expect(await playing()).toEqual(['/usb/A/a.mp4']);
});

test('a picture of the stick that ends the process leaves the screen to the account after a few tries', async () => {
  await sticks.plug('/usb/A', ['a.jpg']);
  await choose(0);
  tv.deadlyPicture = 'file:///usb/A/a.jpg';
  await tv.restart();
  await tv.pass(8 * 60_000);
  expect(tv.deaths).toBe(3);
  expect(showsAccount()).toBe(true);
});

test('a screen that is removed shows its code, and keeps nothing of the stick', async () => {
  await sticks.plug('/usb/A', ['a.jpg']);
  await choose(0);
  tv.server.remove(tv.state.tvId);
  await tv.pass(10_000);
  expect(tv.text).toContain('Código de Pareamento');
  await tv.restart();
  await tv.pass(60_000);
  expect(tv.text).toContain('Código de Pareamento');
  expect(tv.showsGoodCode).toBe(true);
});

test('only a person is asked for the permission, and finds the files also when the answer gets lost', async () => {
  Object.assign(sticks, { isGranted: false, losesAnswer: true });
  await tv.restart();
  await sticks.plug('/usb/A', ['a.jpg']);
  expect(sticks.asked).toBe(0);
  void (await usb()).openModal();
  await tv.pass(1000);
  expect(sticks.asked).toBe(1);
  expect(tv.text).toContain('a.jpg');
});

test("the dialog lists what can be shown, tells what can't be read, and tries it again", async () => {
  sticks.isListable = false;
  await sticks.plug('/usb/A', [
    'Água.jpg',
    'b.jpg',
    '._b.jpg',
    '.Trash/c.jpg',
    '$RECYCLE.BIN/d.jpg',
    'a.jpg',
  ]);
  await (await usb()).openModal();
  await tv.pass(100);
  expect(tv.text).toContain('Erro ao escanear dispositivo USB');
  sticks.isListable = true;
  await (await usb()).refreshDevices();
  expect((await usb()).medias.map(({ filename }) => filename)).toEqual(['a.jpg', 'Água.jpg', 'b.jpg']);

  await tv.pass(300_000);
  expect(tv.text).toBe('');
});

test('ten files are the most, and making room lets the next one in', async () => {
  await sticks.plug(
    '/usb/A',
    Array.from({ length: 12 }, (_, index) => `${10 + index}.jpg`),
  );
  await (await usb()).openModal();
  (await usb()).selectAll();
  await tv.pass(100);
  expect(tv.text).toContain('10 / 10selecionadosLimite atingido');
  const { medias, toggleMediaSelection } = await usb();
  const [first = '', last = ''] = [medias[0]?.id, medias[11]?.id];
  toggleMediaSelection(last);
  await tv.pass(100);
  expect(tv.text).toContain('Limite de 10 mídias atingido');
  toggleMediaSelection(first);
  toggleMediaSelection(last);
  expect(await usb()).toMatchObject({ error: null });
  (await usb()).startPlaylist();
  expect((await playing()).at(-1)).toBe('/usb/A/21.jpg');
});

test('a stick that is pulled while it is read leaves nothing behind', async () => {
  await sticks.plug('/usb/A', ['a.jpg']);
  const opening = (await usb()).openModal();
  await vi.waitUntil(async () => (await usb()).isScanning);
  await sticks.pull('/usb/A');
  await opening;
  expect(await usb()).toMatchObject({ medias: [], selectedDevice: null, isScanning: false });
  expect(tv.text).toContain('Nenhum USB conectado');
});

test('a crash ends the playlist until somebody chooses again after the next start', async () => {
  vi.doMock('../components/usb/USBIndicator', () => ({
    USBIndicator() {
      throw new Error('quebrou');
    },
  }));
  await tv.restart();
  await sticks.plug('/usb/A', ['a.jpg']);
  await choose(0);
  vi.doUnmock('../components/usb/USBIndicator');
  expect(await playing()).toEqual([]);
  expect(await report()).toMatchObject({ operational_state: 'PLAYING' });
  await tv.restart();
  expect(await playing()).toEqual([]);
  await choose(0);
  expect(await playing()).toHaveLength(1);
});
