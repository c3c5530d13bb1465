import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../tv/testing/Television';

const PANEL = 'Configuracoes de Rede';

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  tv = new Television();
});

afterEach(() => {
  vi.doUnmock('../../screens/LockScreen');
  vi.useRealTimers();
});

const press = async (...keys: string[]) => {
  for (const key of keys) {
    tv.device.remoteControl.press(key);
    await tv.pass(100);
  }
};
const times = (count: number, key: string) => Array.from({ length: count }, () => key);

/** Android 9, where the player has a panel of its own. */
const start = async () => {
  tv.device.intents.androidApiLevel = 28;
  await tv.start();
};

const lock = async () => (await tv.pair(), tv.state.applyScreenLock(true));

test.each<[string, string, () => unknown]>([
  ['a pairing code', 'Código de Pareamento', () => undefined],
  ['a film', '', () => tv.pair()],
  ['a price table', '', async () => (await tv.pair(), tv.state.switchToConfigMode('price_table'))],
  ['a layout', '', async () => (await tv.pair(), tv.state.switchToConfigMode('editor'))],
  ['a locked screen', 'TV Bloqueada', lock],
  ['the update header', 'Reinstalar App', () => press(...times(5, 'right'))],
  ['a screen that has crashed', 'Recuperando sistema', lock],
])('from %s, the keys alone lead to the network settings and back', async (place, text, goThere) => {
  if (place.includes('crashed')) {
    vi.doMock('../../screens/LockScreen', () => ({
      LockScreen() {
        throw new Error('quebrou');
      },
    }));
  }
  await start();
  await goThere();
  await tv.pass(1000);
  expect(tv.text).toContain(text);

  await press(...times(4, 'left'));
  expect(tv.text).toContain('Configurações de rede4/5');
  await press('left');
  expect(tv.text).toContain(PANEL);
  await press('back');
  await tv.pass(1000);
  expect(tv.text).not.toContain(PANEL);
  expect(tv.text).toContain(text);
});

test('the sequences work while the player still starts', async () => {
  await tv.start();
  let shown = '';
  await tv.restart(() => {
    tv.device.intents.androidApiLevel = 28;
    setTimeout(() => {
      shown = tv.text;
      times(5, 'left').forEach((key) => tv.device.remoteControl.press(key));
    }, 50);
  });
  expect(shown).toContain('Smart TV Experience');
  expect(tv.text).toContain(PANEL);
});

test('where the keys are needed for a choice, only the triple press leads out: to the television’s own settings', async () => {
  tv = new Television({ isNew: true });
  await start();
  expect(tv.text).toContain('Como você quer usar');
  await press(...times(5, 'left'));
  expect(tv.text).not.toContain(PANEL);
  await press(...times(3, 'playPause'));
  expect(tv.device.intents.opened).toEqual(['android.settings.SETTINGS']);
});

test('a forgotten panel leaves the content free after five minutes, and the next one opens as usual', async () => {
  await start();
  await press(...times(5, 'left'));
  await tv.pass(280_000);
  await press('down');
  await tv.pass(280_000);
  expect(tv.text).toContain(PANEL);
  await tv.pass(20_000);
  expect(tv.text).not.toContain(PANEL);
  await press(...times(5, 'left'));
  expect(tv.text).toContain(PANEL);
});

test('a panel that crashes is gone, and the sequences go on', async () => {
  let isBroken = true;
  vi.doMock('../../components/network/CurrentConnectionCard', () => ({
    default() {
      if (isBroken) throw new Error('quebrou');
      return null;
    },
  }));
  await start();
  await press(...times(5, 'left'));
  await tv.pass(3000);
  expect(tv.text).toContain('Código de Pareamento');
  expect(tv.text).not.toContain(PANEL);
  isBroken = false;
  await press(...times(5, 'left'));
  expect(tv.text).toContain(PANEL);
  vi.doUnmock('../../components/network/CurrentConnectionCard');
});

test('what is pressed in a panel stands in no log', async () => {
  const logged: unknown[] = [];
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...line: unknown[]) => void logged.push(line));
  }
  await start();
  const tell = (keyName: string) =>
    tv.device.nativeServices.emit('onTVKeyEvent', { keyName, keyCode: 7, action: 'down', isBlocked: false });
  await press('digit1');
  tell('digit2');
  await press(...times(5, 'left'), 'digit3');
  tell('digit4');
  const text = JSON.stringify(logged);
  expect(['digit1', 'digit3', 'digit4'].map((digit) => text.includes(digit))).toEqual([true, false, false]);
});
