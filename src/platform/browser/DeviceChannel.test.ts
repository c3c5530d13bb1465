import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { MemorySockets } from '../memory/MemorySockets';
import { DeviceChannel } from './DeviceChannel';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function connect() {
  const sockets = new MemorySockets();
  return { sockets, channel: new DeviceChannel(() => sockets.open('ws://localhost/device')) };
}

it('keeps calls for a simulator that is away, and fails those whose fate is unknown', async () => {
  const { sockets, channel } = connect();
  const early = channel.call('storage.get', 'a');
  sockets.newest.accept();
  expect(sockets.newest.sent.map((text) => JSON.parse(text) as unknown)).toEqual([
    { id: 1, call: 'storage.get', args: ['a'] },
  ]);

  sockets.newest.end(1006);
  await expect(early).rejects.toThrow('lost');
  const late = channel.call('storage.get', 'b');
  await vi.advanceTimersByTimeAsync(1000);
  expect(sockets.opened).toHaveLength(2);
  sockets.newest.accept();
  sockets.newest.receive({ id: 2, result: 'value' });
  expect(await late).toBe('value');
});

it('settles every call, and lets progress prolong it', async () => {
  const { sockets, channel } = connect();
  sockets.newest.accept();
  const order = {
    url: 'https://a/b',
    to: 'file:///cache/b',
    headers: {},
    resume: false,
    md5: false,
    idleTimeoutMs: 1000,
  };
  const onProgress = vi.fn();
  const download = channel.follow({ timeoutMs: 1000, onProgress }, 'files.download', order);
  const failure = expect(download).rejects.toThrow('no answer for 1000 ms');
  await vi.advanceTimersByTimeAsync(900);
  sockets.newest.receive({ id: 1, progress: { written: 5, total: null } });
  await vi.advanceTimersByTimeAsync(900);
  expect(onProgress).toHaveBeenCalledWith(5, null);
  expect(sockets.newest.sent).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(100);
  await failure;
  expect(JSON.parse(sockets.newest.sent[1] ?? '')).toEqual({ cancel: 1 });
});
