import { afterEach, beforeEach, expect, test } from 'vitest';

import { Television } from './Television';

let tv: Television;

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

test('with the keys alone somebody looks at the updates and leaves again, but finds no way over the content', async () => {
  const code = await tv.pairingCode();
  expect(await tv.press('Enter')).toBe('Fechar');
  expect(await tv.press('ArrowLeft')).toBe('Reinstalar App');
  expect(await tv.press('ArrowDown')).toBe('Reinstalar App');
  expect(await tv.press('ArrowRight')).toBe('Fechar');
  // Pressed twice, it would be open again.
  expect(await tv.press('Enter')).toBe('Atualizações');
  expect(await tv.press('Enter')).toBe('Fechar');
  expect(await tv.press('Escape')).toBe('Atualizações');

  tv.service.pair(code);
  await tv.plays();
  expect(await tv.press('Enter')).toBe('Atualizações');
});
