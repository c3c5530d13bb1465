/*
 * Tells stories of a simulated television and checks what its screen says about prices. The
 * television talks to a simulated service within the same process, and all time is fake: nothing
 * happens until `tv.pass` moves the clock. A test usually starts with a paired screen in some
 * mode, changes the shop or breaks something, sends the message a real change would bring, lets
 * time pass and reads `tv.text`. Setting a price alone tells the screen nothing, and some tests
 * rely on that. The last test makes up its stories from seeds, so a failing one can be run again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { TVConfigMode } from '../constants/configModes';
import { connectInProcess } from '../../simulator/service/inProcess';
import { GOODS } from '../../simulator/service/shop/goods';
import { WORDINGS } from '../../simulator/service/shop/Shop';
import { dice } from '../stores/tv/testing/dice';
import { Television } from '../stores/tv/testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

/** What has prices on it. */
const PRICED = ['price_table', 'editor'] as const;

/** `SEEDS=500 FROM=100` tells five hundred other stories, at some seconds each. */
const SEEDS = Number(process.env['SEEDS'] ?? 4);
/**
 * The first seed. By default the seeds are 1 to 4; with the example above they are 100 to 599.
 */
const FROM = Number(process.env['FROM'] ?? 1);

beforeEach(() => {
  // The clock starts at the same moment in every run, so nothing depends on when the tests are
  // run.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  // The test's browser has no size of its own.
  Object.defineProperties(document.documentElement, {
    clientWidth: { value: 1920, configurable: true },
    clientHeight: { value: 1080, configurable: true },
  });
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The order matters: a television has to be started before it can pair, and the mode is sent to
 * the id it has after pairing.
 */
async function showing(newMode: TVConfigMode): Promise<Television> {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  await change(tv, newMode);
  return tv;
}

async function change(tv: Television, newMode: TVConfigMode): Promise<void> {
  tell(tv, 'config_mode_changed', { newMode });
  await tv.pass(2000);
}

/**
 * The id is read at each call, so a message goes to whatever id the television has then.
 */
const tell = (tv: Television, type: string, data = {}) => tv.server.send(tv.state.tvId, { type, data });

/**
 * Tells of both kinds of content, so one helper serves the table as well as the editor's page.
 */
function changePrice(tv: Television, price: number): void {
  tv.server.shop.setPrice('Picanha', price);
  tell(tv, 'price_table_updated');
  tell(tv, 'tv_layout_updated');
}

/** All pages of a table. */
async function read(tv: Television): Promise<string> {
  let text = '';
  // Five looks, 15 s apart, take 75 s of simulated time. A page seen twice is in the text twice,
  // which does no harm to a search; an old price that must be absent has to be absent from all
  // five looks.
  for (let page = 0; page < 5; page += 1) {
    text += tv.text;
    await tv.pass(15 * SECOND);
  }
  return text;
}

/** How often the screen has asked for its prices or its page. */
const asked = (tv: Television) =>
  tv.device.server.requests.filter(({ url }) => /price-table|editor\/layout/.test(url)).length;

test.each(PRICED)(
  'prices stay through an outage and a power cut, and are those of today again by themselves (%s)',
  async (mode) => {
    const tv = await showing(mode);
    expect(tv.text).toContain('R$ 79,90');
    // Whoever calls about a screen that doesn't play can read its version; this one does.
    expect(tv.text).not.toContain('1.0.0');

    tv.loseNetwork();
    await tv.pass(10 * MINUTE);
    expect(tv.text).toContain('R$ 79,90');
    // The restart takes away what was only in memory. With the network still gone, the price can
    // only come from what was stored.
    await tv.restart();
    expect(tv.text).toContain('R$ 79,90');
    expect(tv.text).not.toMatch(/Carregando|Atualizando|Erro|configurad/);

    // Nobody is there to hear of it.
    tv.server.shop.setPrice('Picanha', 69.9);
    tv.findNetwork();
    await tv.pass(2 * MINUTE);
    expect(tv.text).toContain('R$ 69,90');
    // No message goes with this change either, and the connection stays up: the screen has to ask
    // by itself within five minutes.
    tv.server.shop.setPrice('Picanha', 59.9);
    await tv.pass(5 * MINUTE);
    expect(tv.text).toContain('R$ 59,90');
  },
);

test('a screen that returns to its price table shows it, although the server gives none', async () => {
  const tv = await showing('price_table');
  await change(tv, 'playlist');
  // Restarted while in playlist mode, the television holds the table only if it finds it in its
  // storage again. The server then fails, so it can't help.
  await tv.restart();
  tv.server.conditions.failWith = 500;
  await change(tv, 'price_table');
  expect(tv.text).toContain('R$ 79,90');
  await tv.restart();
  expect(tv.text).toContain('R$ 79,90');
});

test('what stands in the server’s place ends no page; only the server’s own word does', async () => {
  const tv = await showing('editor');
  // A login page of some network, an empty object, and an error where the page should be. Six
  // minutes leave time for the screen to ask and get each of them.
  for (const body of ['<html>Wi-Fi</html>', {}, { schemaData: { error: 'EIO' } }]) {
    tv.device.server.answer(/editor\/layout$/, { body });
    await tv.pass(6 * MINUTE);
    expect(tv.text).toContain('R$ 79,90');
  }
  // Here the service itself says that there is no page, in either of two forms. Connecting it
  // again first brings the page back, so that each form has something to end.
  for (const schemaData of [{}, null]) {
    connectInProcess(tv.device, tv.server);
    await tv.pass(6 * MINUTE);
    expect(tv.text).toContain('R$ 79,90');
    tv.device.server.answer(/editor\/layout$/, { body: { schemaData } });
    await tv.pass(6 * MINUTE);
    expect(tv.text).toContain('Layout não configurado');
  }
  // Offline after a restart, the screen reports a failure to load: it can't know whether there is
  // still no page.
  tv.loseNetwork();
  await tv.restart();
  expect(tv.text).toContain('Erro ao carregar layout');
});

test('a removed screen forgets its prices and its page, also those that were just on their way', async () => {
  const tv = await showing('price_table');
  await change(tv, 'editor');
  expect(tv.memory).toContain('Picanha');
  // Answers take 3 s and the removal comes after 1 s, so both are still under way when the screen
  // is removed. The minute that follows lets them arrive, and they mustn't bring the prices back.
  tv.server.conditions.delayMs = 3000;
  tv.server.send(tv.state.tvId, { type: 'tv_layout_updated', data: {} });
  tv.server.send(tv.state.tvId, { type: 'price_table_updated', data: {} });
  await tv.pass(1000);
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  expect(tv.state).toMatchObject({ authenticated: false, configMode: 'playlist', priceTable: null });
  expect(tv.memory).not.toContain('Picanha');
});

test.each(PRICED)('a server that fails for 15 s costs a new price no minute (%s)', async (mode) => {
  const tv = await showing(mode);
  expect(await read(tv)).toContain('79,90');
  tv.server.conditions.failWith = 502;
  changePrice(tv, 59.9);
  // The messages come while the server fails, and they aren't repeated. After the recovery the
  // screen has 30 s to get the new price by its own retries.
  await tv.pass(15 * SECOND);
  tv.server.recover();
  await tv.pass(30 * SECOND);
  const text = await read(tv);
  expect(text).toContain('59,90');
  expect(text).not.toContain('79,90');
  // Nobody asks for ever.
  const before = asked(tv);
  // Once the price is there, the retries have to end: at most one more question in four minutes.
  await tv.pass(4 * MINUTE);
  expect(asked(tv) - before).toBeLessThanOrEqual(1);
});

test.each(WORDINGS)('the owner takes the page away, whatever the service’s words (%s)', async (wording) => {
  const tv = await showing('editor');
  tv.server.shop.wording = wording;
  changePrice(tv, 59.9);
  await tv.pass(SECOND);
  expect(tv.text).toContain('59,90');
  tv.server.shop.choosePage(null);
  tell(tv, 'tv_layout_updated');
  await tv.pass(SECOND);
  expect(tv.text).toContain('Layout não configurado');
  await tv.restart();
  expect(tv.text).toContain('Layout não configurado');
});

test('a page that has changed while the screen played its playlist begins with the new price, also offline', async () => {
  const tv = await showing('editor');
  await change(tv, 'playlist');
  changePrice(tv, 59.9);
  await tv.pass(10 * SECOND);
  // The network goes before any time passes, so the new price has to be one fetched during the ten
  // seconds behind the playlist.
  tell(tv, 'config_mode_changed', { newMode: 'editor' });
  tv.loseNetwork();
  await tv.pass(SECOND);
  expect(tv.text).toContain('59,90');
});

test('a page that changes often behind the playlist while the server fails costs no storm of questions', async () => {
  const tv = await showing('playlist');
  tv.server.conditions.failWith = 502;
  for (let edit = 0; edit < 20; edit += 1) {
    tell(tv, 'tv_layout_updated');
    await tv.pass(SECOND);
  }
  const before = asked(tv);
  // Twenty changes have failed by now. Fewer than 40 questions in ten minutes are under four a
  // minute, however many changes there were.
  await tv.pass(10 * MINUTE);
  expect(asked(tv) - before).toBeLessThan(40);
});

test.each(PRICED)('a screen that reconnects asks once, and not with all the others (%s)', async (mode) => {
  const tv = await showing(mode);
  const waits: number[] = [];
  for (let time = 0; time < 10; time += 1) {
    await tv.pass(MINUTE);
    const before = asked(tv);
    tv.server.drop();
    // The wait is counted from the moment the connection is authenticated, not from its loss.
    while (!tv.server.connections(tv.state.tvId)[0]?.isAuthenticated) await tv.pass(SECOND);
    let waited = 0;
    // Adds a second to the count and passes one second: the sum is never zero, so `&&` gives
    // `SECOND`. A question during the third second leaves `waited` at 3000.
    while (asked(tv) === before) await tv.pass((waited += SECOND) && SECOND);
    waits.push(waited);
    await tv.pass(MINUTE - waited);
    expect(asked(tv) - before).toBe(1);
  }
  // Ten reconnects must give at least four different waits. With a fixed wait, all screens would
  // ask at the same moment after an outage.
  expect(new Set(waits).size).toBeGreaterThan(3);
});

/**
 * Writes a price as the screen does: 79.9 becomes `R$ 79,90`.
 */
const written = (price: number) => `R$ ${price.toFixed(2).replace('.', ',')}`;

/**
 * What may happen in a story, one picked at a time. The results are awaited, so an event may be
 * asynchronous or not. Order and number matter: a new entry makes every seed tell another story.
 */
const EVENTS: readonly ((tv: Television, roll: () => number) => unknown)[] = [
  async (tv, roll) => {
    for (let edit = 0; edit < 5; edit += 1) {
      const good = GOODS[Math.floor(roll() * GOODS.length)];
      // Rounds to whole cents: a roll of 0.4321 gives 4321, and so 43.21.
      if (good) tv.server.shop.setPrice(good.id, Math.round(roll() * 10_000) / 100);
      tell(tv, 'price_table_updated');
      tell(tv, 'tv_layout_updated');
      // Less than a second between changes, so the next one can come while the screen still asks
      // about the last.
      await tv.pass(roll() * SECOND);
    }
  },
  (tv, roll) => tell(tv, 'config_mode_changed', { newMode: roll() < 0.5 ? 'price_table' : 'editor' }),
  (tv) => tell(tv, 'config_mode_changed', { newMode: 'playlist' }),
  (tv) => tv.loseNetwork(),
  (tv) => tv.findNetwork(),
  (tv) => tv.server.drop(),
  (tv, roll) => (tv.server.conditions.failWith = roll() < 0.5 ? 200 : 502),
  (tv, roll) => (tv.server.conditions.delayMs = roll() * 20 * SECOND),
  (tv) => tv.server.recover(),
  (tv) => tv.device.files.fillDisk(),
  (tv, roll) => (tv.server.shop.wording = WORDINGS[Math.floor(roll() * WORDINGS.length)] ?? 'full'),
  (tv) => tv.restart(),
  async (tv, roll) => {
    // Not awaited here, so that the power can go while the minute is running. It is awaited before
    // the restart, or two runs of the clock would overlap.
    const work = tv.pass(MINUTE);
    await tv.device.losePower(Math.floor(roll() * 30), () => work, { halve: true });
    await work;
    await tv.restart();
  },
];

test.each(Array.from({ length: SEEDS }, (_, story) => FROM + story))(
  'whatever happens, the screen shows its owner’s prices in the end, also after a power cut without network (%i)',
  async (seed) => {
    // The same seed gives the same rolls, and with them the same events and pauses.
    const roll = dice(seed);
    const tv = await showing('price_table');
    tv.throwDice(seed);
    for (let event = 0; event < 25; event += 1) {
      await EVENTS[Math.floor(roll() * EVENTS.length)]?.(tv, roll);
      // The cube makes short pauses frequent and long ones rare: a roll of 0.5 gives 22.5 s, one
      // of 0.9 over two minutes, and none reaches three.
      await tv.pass(roll() ** 3 * 3 * MINUTE);
    }
    // Server and network are put right before the last change of mode, which then has five minutes
    // to succeed. What went wrong during the story may delay the prices, but not keep them away.
    tv.server.recover();
    tv.findNetwork();
    await tv.pass(2 * MINUTE);
    const newMode = roll() < 0.5 ? 'price_table' : 'editor';
    tell(tv, 'config_mode_changed', { newMode });
    await tv.pass(5 * MINUTE);

    // Gives the goods whose price is on none of the pages read, so a failure names them. The shop
    // is asked after the reading, for its prices as they are then.
    const missing = async () => {
      const text = await read(tv);
      return tv.server.shop.goods.filter(({ price }) => !text.includes(written(price)));
    };
    expect(await missing()).toEqual([]);
    // The second look is without network and after a restart, so the prices must have been stored
    // as well as shown.
    tv.loseNetwork();
    await tv.restart();
    expect(await missing()).toEqual([]);
  },
  120_000,
);
