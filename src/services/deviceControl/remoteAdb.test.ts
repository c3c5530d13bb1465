import { expect, test, vi } from 'vitest';

import type { RemoteAdbModule } from '../../platform';
import { createMemoryDevice } from '../../platform/memory';
import { executeRemoteAdbRequest } from './remoteAdb';

function screen({ isMaintenanceActive = true, hasShell = true } = {}) {
  const { nativeServices } = createMemoryDevice();
  const execShell = vi.fn<RemoteAdbModule['execShell']>(async () => ({
    success: true,
    output: 'ok',
    exitCode: 0,
  }));
  if (hasShell) nativeServices.provided.RemoteAdbModule = { execShell };
  const gate = { isMaintenanceActive: () => isMaintenanceActive, nativeServices };
  return {
    execShell,
    run: (request: object) => executeRemoteAdbRequest({ requestId: 'r', ...request }, gate),
  };
}

test.each([
  ['a program of the list', { command: '/system/bin/getprop ro.build' }, undefined],
  [
    'a program of the list, the rest left open',
    { command: 'getprop', mode: null, timeoutMs: null },
    undefined,
  ],
  ['any program in raw mode', { command: 'rm -r /data/x; ls', mode: 'raw' }, undefined],
  ['a program that is not on the list', { command: 'rm -r /data/x' }, 'command_not_allowlisted'],
  [
    'a second command behind a permitted one',
    { command: 'getprop; rm -r /data/x' },
    'command_not_allowlisted',
  ],
  ['a command inside a permitted one', { command: 'ping $(cat /data/secret)' }, 'command_not_allowlisted'],
  ['a file that only has the name of a program', { command: '/sdcard/getprop' }, 'command_not_allowlisted'],
  ['a program behind a variable', { command: 'X=/cat touch file' }, 'command_not_allowlisted'],
  ['an operator in quotes', { command: 'getprop "a;b"' }, 'command_not_allowlisted'],
  ['no command', { command: '' }, 'invalid_request'],
])('%s', async (_, request, error) => {
  const { execShell, run } = screen();
  const result = await run(request);
  expect(result).toMatchObject({ requestId: 'r', success: !error });
  expect(result.error).toBe(error);
  expect(execShell).toHaveBeenCalledTimes(error ? 0 : 1);
});

test('nothing runs without a maintenance window or without a shell', async () => {
  const command = 'uptime';
  expect((await screen({ isMaintenanceActive: false }).run({ command })).error).toBe('maintenance_inactive');
  expect((await screen({ hasShell: false }).run({ command })).error).toBe('native_module_unavailable');
});

test('a failing shell gives a result too, and so does one that has nothing to say', async () => {
  const { execShell, run } = screen();
  execShell.mockResolvedValueOnce({ success: true, output: null, exitCode: null, error: null });
  expect(await run({ command: 'uptime' })).toMatchObject({ success: true, output: '', exitCode: -1 });
  execShell.mockRejectedValueOnce(new Error('no shell'));
  expect(await run({ command: 'uptime' })).toMatchObject({
    success: false,
    exitCode: -1,
    error: 'exec_failed:no shell',
  });
});
