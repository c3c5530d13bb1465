/*
 * Plays whole stories on a simulated television that takes its media from sticks and phones, and
 * checks what is on its screen afterwards. Before each test a fake clock is set, a new television
 * is built, the stick and phone helpers are attached to it and it is started, so a story begins at
 * the question about how to use the app. The tests press buttons by their label, let fake time
 * pass, and compare texts, shown media or painted films. The last test draws its steps from seeded
 * dice, so a story can be told again by its number.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { dice } from '../../stores/tv/testing/dice';
import { Sticks } from '../../stores/tv/testing/Sticks';
import { Television } from '../../stores/tv/testing/Television';
import { UploadService } from '../../stores/tv/testing/UploadService';

const QUESTION = 'Como você quer usar este aplicativo?';
/**
 * Given to `tv.press` whole, title and description together, so a new wording on the screen has to
 * be repeated here.
 */
const LOCAL =
  'Reproduzir mídia local. Grátis, sem conta. Use vídeos e imagens de um pendrive ou do armazenamento da TV.';
const ACCOUNT =
  'Conectar a uma conta. Gerencie pelo painel. Pareie a TV com um código e envie o conteúdo de onde estiver.';
const MINUTE = 60_000;

/** `SEEDS=500 FROM=100` tells five hundred other stories, at three seconds each. */
const SEEDS = Number(process.env['SEEDS'] ?? 2);
/**
 * The first seed: `SEEDS=3 FROM=100` tells the stories 100, 101 and 102. With neither set, they
 * are 1 and 2.
 */
const FROM = Number(process.env['FROM'] ?? 1);

let tv: Television;
let sticks: Sticks;
let phone: UploadService;

beforeEach(async () => {
  // The clock has to be fake before the television is built, or timers that were set earlier would
  // run in real time.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  tv = new Television({ isNew: true });
  sticks = new Sticks(tv);
  sticks.provide();
  phone = new UploadService(tv);
  phone.provide();
  await tv.start();
  expect(tv.text).toContain(QUESTION);
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The import is resolved at each call, so the helper gets the store instance that is loaded at
 * that moment and reads its current state.
 */
const usb = async () => (await import('../../stores/usbPlaylistStore')).useUSBPlaylistStore.getState();

const chooseFromStick = async () => {
  // Not awaited: time stands still until `tv.pass`, so waiting here could hang on work that needs
  // a timer.
  void (await usb()).openModal();
  await tv.pass(1000);
  (await usb()).selectAll();
  (await usb()).startPlaylist();
  await tv.pass(1000);
};

test('a remembered stick lets a phone send its picture first', async () => {
  await tv.press(LOCAL);
  await sticks.plug('/usb/A', ['a.jpg']);
  await chooseFromStick();
  expect(tv.shown).toEqual(['file:///usb/A/a.jpg']);
  await sticks.pull('/usb/A');

  await tv.press('Enviar mídia do celular');
  expect(await phone.enter()).toMatchObject({ ok: true });
  // The stick comes back while the phone is connected but hasn't sent anything. A minute of that
  // mustn't take the screen away from the phone.
  await sticks.plug('/usb/A', ['a.jpg']);
  await tv.pass(MINUTE);
  expect(tv.text).toContain('Celular conectado');
  expect(await phone.send()).toBe(true);
  expect(tv.text).toContain('Mídia recebida!');
  // Nobody presses a button after the upload. The minute alone has to bring back the stick's
  // picture, and not the phone's.
  await tv.pass(MINUTE);
  expect(tv.shown).toEqual(['file:///usb/A/a.jpg']);
});

test('films of a stick that all fail for a while are tried again, but only where there is nothing else', async () => {
  await tv.press(LOCAL);
  await sticks.plug('/usb/A', ['a.mp4', 'b.mp4']);
  // Five minutes of broken stick films have to end at the menu. The trouble is then lifted without
  // a key press, so what follows shows whether the app tries again by itself.
  const failForAWhile = async () => {
    tv.films.troubles.set('/usb/', 'broken');
    await tv.pass(5 * MINUTE);
    expect(tv.text).toContain('Modo local');
    tv.films.troubles.clear();
  };
  await chooseFromStick();
  await failForAWhile();
  await tv.pass(10 * MINUTE);
  // Either film will do, so just the folder is compared.
  expect(tv.shown).toEqual([expect.stringContaining('/usb/A/')]);

  await failForAWhile();
  await tv.press('Enviar mídia do celular');
  await phone.enter();
  await phone.send();
  await tv.press('Concluir');
  // The stick's films would play again by now, but with an upload to show, half an hour must not
  // bring them back.
  await tv.pass(30 * MINUTE);
  expect(tv.shown).toEqual([expect.stringContaining('upload_')]);
});

test.each([
  ['in the Wi-Fi panel', 28],
  ["in the system's Wi-Fi settings", 31],
])('somebody who is busy %s finds the question as it was', async (_, androidApiLevel) => {
  // The level decides how the test comes back: with 28 the back key closes the panel, with 31 the
  // application becomes active again.
  tv.device.intents.androidApiLevel = androidApiLevel;
  await tv.pass(4 * MINUTE);
  await tv.press('Configurar Wi-Fi');
  // Keys that are pressed there don't reach the player.
  await tv.pass(4 * MINUTE);
  expect(tv.text.includes('Configuracoes de Rede') || tv.device.intents.opened.length > 0).toBe(true);
  expect(tv.text).toContain(QUESTION);
  if (androidApiLevel === 28) tv.device.remoteControl.press('back');
  else tv.device.applicationState.change('active');
  // The eight minutes before the return don't count: four more still show the question, and after
  // six the pairing code is there.
  await tv.pass(4 * MINUTE);
  expect(tv.text).toContain(QUESTION);
  await tv.pass(2 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
});

test("somebody who chooses from a stick isn't sent away by what plays by itself", async () => {
  await tv.press(LOCAL);
  await tv.press('Enviar mídia do celular');
  await phone.enter();
  await phone.send();
  await tv.press('Concluir');
  await sticks.plug('/usb/A', ['a.jpg']);
  await tv.press('Reproduzir de um pendrive');
  await tv.pass(4 * MINUTE);
  // This key starts the wait anew. Four minutes later, eight in all, the menu is still there;
  // eleven minutes after the key its text is gone.
  tv.device.remoteControl.press('down');
  await tv.pass(4 * MINUTE);
  expect(tv.text).toContain('Modo local');
  await tv.pass(7 * MINUTE);
  expect(tv.text).toBe('');
});

test('a mute that a lost account has left behind silences no film of a phone: nobody could lift it', async () => {
  // Storage and files are filled before the restart, so the app finds them when it starts.
  tv.device.storage.entries.set('@quenvaris:app_mode', 'local');
  tv.device.storage.entries.set('@quenvaris_audio_settings', '{"muted":true,"volume":0.3}');
  tv.device.files.put('file:///data/documents/local_media/upload_1_1.mp4', 'x');
  await tv.restart();
  await tv.pass(MINUTE);
  expect([...tv.films.open].map(({ heardVolume }) => heardVolume)).toEqual([1]);
});

test('the film of a phone leaves the only decoder to that of a stick', async () => {
  tv.device.storage.entries.set('@quenvaris:app_mode', 'local');
  tv.device.files.put('file:///data/documents/local_media/upload_1_1.mp4', 'x');
  await tv.restart();
  await tv.pass(MINUTE);
  expect(tv.films.painted).toEqual([expect.stringContaining('upload_')]);
  await sticks.plug('/usb/A', ['a.mp4']);
  await chooseFromStick();
  // The whole list is compared, so the phone's film must be gone from it, not just joined by the
  // other.
  expect(tv.films.painted).toEqual(['file:///usb/A/a.mp4']);
});

test('what a screen did without an account is nobody’s business when it gets one', async () => {
  await tv.press(LOCAL);
  await tv.press('Enviar mídia do celular');
  await phone.enter();
  await phone.send();
  await tv.press('Concluir');
  await tv.pass(10 * MINUTE);
  await tv.restart();
  tv.device.remoteControl.press('back');
  await tv.pass(1000);
  await tv.press('Trocar modo de uso');
  await tv.press(ACCOUNT);
  await tv.pass(10_000);
  await tv.pair();
  await tv.pass(10 * MINUTE);
  // Without a batch of logs that has arrived, the missing text below would prove nothing.
  expect(tv.server.reports.of('/api/metrics/tv/logs/batch').count).toBeGreaterThan(0);
  const told = JSON.stringify(tv.device.server.requests);
  expect(told).toContain('PAIRING');
  expect(told).not.toContain('Mídia local arquivada');
});

test.each(Array.from({ length: SEEDS }, (_, index) => FROM + index))(
  'whatever has happened, a screen that is left alone shows what it has, or its code (story %i)',
  async (seed) => {
    tv.throwDice(seed);
    const roll = dice(seed);
    // An empty list gives undefined, which is why the callers have a fallback. With four entries,
    // a roll of 0.5 takes index 2.
    const pick = <T>(list: readonly T[]): T | undefined => list[Math.floor(roll() * list.length)];
    const { troubles } = tv.films;
    const press = async () => {
      const label = pick(tv.controls.filter((name) => !/Wi-?Fi|Fechar/.test(name)));
      if (label) await tv.press(label);
    };
    const send = async () => {
      const { code } = phone;
      await phone.enter();
      await phone.send(code);
    };
    const plug = () =>
      sticks.plug(pick(['/usb/A', '/usb/B']) ?? '', pick([['a.jpg'], ['a.jpg', 'b.mp4']]) ?? []);
    // Drawn with equal chances, so repeated entries come up more often: `press` has 5 of 18 and
    // `send` 2 of 18.
    const steps: (() => unknown)[] = [
      ...Array<typeof press>(5).fill(press),
      () => tv.device.remoteControl.press('back'),
      send,
      send,
      () => phone.enter('AAAAAA'),
      plug,
      chooseFromStick,
      () => sticks.pull(pick([...sticks.inside.keys()]) ?? ''),
      () => sticks.inside.clear(),
      () => (troubles.size > 0 ? troubles.clear() : troubles.set(pick(['/usb/', 'upload_']) ?? '', 'broken')),
      () => {
        const { disk } = tv.device.files;
        // Half of the time the disk is full at once, otherwise it has no limit.
        disk.capacity = roll() < 0.5 ? disk.usedSpace : Infinity;
      },
      () => {
        // The clock jumps to 1970, to 2015 or 400 days ahead, and the app has to start with it.
        vi.setSystemTime(pick([0, Date.UTC(2015, 0, 1), Date.now() + 400 * 24 * 60 * MINUTE]) ?? 0);
        return tv.restart();
      },
      () => (tv.showsGoodCode ? tv.pair() : undefined),
      () => void tv.server.remove(tv.state.tvId),
    ];
    for (let step = 0; step < 50; step += 1) {
      await pick(steps)?.();
      await tv.pass(pick([0, 1000, 10_000, 3 * MINUTE, 10 * MINUTE]) ?? 0);
    }
    // Broken films and a full disk are lifted first; then 25 minutes without a key give the app
    // time to recover.
    troubles.clear();
    tv.device.files.disk.capacity = Infinity;
    await tv.pass(25 * MINUTE);

    const isWaiting = tv.showsGoodCode || tv.text.includes('Nenhuma mídia ainda');
    expect(tv.shown.length > 0 || isWaiting ? '' : tv.text).toBe('');
    expect(phone.isRunning).toBe(false);
    // No upload may leave a temporary file behind, however its story went.
    expect(tv.device.files.disk.list('file:///data/cache').join()).not.toContain('upload');
  },
  60_000,
);
