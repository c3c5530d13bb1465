import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

test('a shell command is answered, and refused for as long as no maintenance window is open', async () => {
  const result = async () => {
    await tv.command('tv_op_request', { requestId: 'r1', command: 'getprop' });
    return tv.heard('tv_op_result').at(-1)?.data;
  };
  const refused = { requestId: 'r1', tvId: tv.state.tvId, success: false, exitCode: -1 };
  expect(await result()).toMatchObject({ ...refused, error: 'maintenance_inactive' });
  await tv.command('tv_maintenance_mode', { durationMs: 0 });
  expect(await result()).toMatchObject({ ...refused, error: 'maintenance_inactive' });
  const open = { durationMs: null, reason: null, tvId: null };
  await tv.command('tv_maintenance_mode', open);
  expect(await result()).toMatchObject({ ...refused, error: 'native_module_unavailable' });
  await tv.command('tv_maintenance_mode', { ...open, enabled: false });
  expect(await result()).toMatchObject({ ...refused, error: 'maintenance_inactive' });
});
