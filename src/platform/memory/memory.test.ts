import { expect, it } from 'vitest';

import { createMemoryDevice } from '.';

it('fails and hangs the calls that a test names, and stores nothing by them', async () => {
  const { storage } = createMemoryDevice();
  storage.fail('set', { only: 'a', times: 1, error: 'database is locked' });
  await storage.set('b', '1');
  await expect(storage.set('a', '1')).rejects.toThrow('database is locked');
  expect([...storage.entries.keys()]).toEqual(['b']);
  await storage.set('a', '1');

  storage.hang('get');
  expect(
    await Promise.race([storage.get('a'), new Promise((resolve) => setTimeout(resolve, 5, 'hangs'))]),
  ).toBe('hangs');
  storage.heal();
  expect(await storage.get('a')).toBe('1');
});

it('loses a text that is written over on a full disk, but no file that a download would replace', async () => {
  const { files, server } = createMemoryDevice();
  const [state, film] = [`${files.cacheDirectory}state`, `${files.cacheDirectory}film`];
  files.put(state, 'old');
  files.put(film, 'old');
  files.fillDisk();
  await expect(files.writeText(state, 'newer')).rejects.toThrow('ENOSPC');
  expect(await files.readText(state)).toBe('new');
  server.answer('https://a/film', { body: 'new' });
  await expect(files.download({ url: 'https://a/film', to: film })).rejects.toThrow('ENOSPC');
  expect(await files.readText(film)).toBe('old');
});

it('restarts on what was stored before the power went', async () => {
  const device = createMemoryDevice();
  const file = `${device.files.documentDirectory}state`;
  const work = async () => {
    await device.storage.set('step', '1');
    await device.files.writeText(file, 'abcdef');
    await device.storage.set('step', '2');
  };
  const whole = await device.restart().losePower(5, () => undefined);
  expect(await whole.storage.get('step')).toBeNull();

  const halved = await device.losePower(1, work, { halve: true });
  expect(await halved.storage.get('step')).toBe('1');
  expect(await halved.files.readText(file)).toBe('abc');
  await halved.storage.set('step', '3');
  expect(device.storage.entries.get('step')).toBe('1');
});
