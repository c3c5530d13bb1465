import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { PairCodeStorage } from './PairCodeStorage';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

afterEach(() => {
  vi.useRealTimers();
});

test('a stored code is good for half an hour, and clearing it leaves nothing on the device', async () => {
  const { storage, files } = createMemoryDevice();
  const codes = new PairCodeStorage(storage, files);
  expect(await codes.isCodeExpired()).toBe(true);

  await codes.savePairCode('123456', { source: 'server' });
  const { path } = await codes.getCodeFileInfo();
  expect(await files.readText(path)).toBe('123456\n2026-01-05T00:00:00.000Z');
  vi.setSystemTime(Date.now() + 29 * 60_000);
  expect(await codes.isCodeExpired()).toBe(false);
  expect(await codes.getCurrentCode()).toBe('123456');

  await codes.clearPairCode();
  expect(await codes.hasPairCode()).toBe(false);
  expect(await files.info(path)).toMatchObject({ exists: false });
  expect(storage.entries.size).toBe(0);
});

test('a damaged record is no code, and a disk that refuses the file keeps none from being stored', async () => {
  const { storage, files } = createMemoryDevice();
  const codes = new PairCodeStorage(storage, files);
  await storage.set('@quenvaris:pair_code_data', '{"code":');
  expect(await codes.readPairCode()).toBeNull();

  files.fail('writeText');
  await codes.savePairCode('123456');
  expect(await codes.getCurrentCode()).toBe('123456');
});
