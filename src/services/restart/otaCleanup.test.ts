import { expect, test, vi } from 'vitest';

import { performOTACleanup } from './otaCleanup';

test('one that fails is named, and keeps nobody from its rest', async () => {
  const last = vi.fn(async () => undefined);
  const report = await performOTACleanup([
    [
      'radio',
      () => {
        throw new Error('stuck');
      },
    ],
    ['uploads', last],
  ]);
  expect(last).toHaveBeenCalledOnce();
  expect(report).toMatchObject({
    success: false,
    failedModules: ['radio'],
    results: [
      { module: 'radio', success: false, error: 'stuck' },
      { module: 'uploads', success: true },
    ],
  });
});
