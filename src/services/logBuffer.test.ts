import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { LogBufferService, type LogEntry, type LogFrame } from './logBuffer';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2025-03-01T12:00:00Z') });
});

afterEach(() => {
  vi.useRealTimers();
});

function write(
  buffer: LogBufferService,
  count: number,
  { level = 'info', tag = 'WEB-SOCKET', data = {} }: Partial<LogEntry> = {},
) {
  for (let i = 0; i < count; i += 1) {
    buffer.addLog({ timestamp: new Date().toISOString(), level, tag, message: 'Linha', data });
  }
}

/** A dashboard that watches; `frames` tells the type, the session and the entry numbers of what reached it. */
function watch(buffer: LogBufferService, { onSend = () => {} }: { onSend?: () => void } = {}) {
  const watcher = { isReachable: true, frames: [] as [string, string, ...number[]][] };
  buffer.setWebSocketService({
    sendMessage: ({ type, data }: LogFrame) => {
      onSend();
      if (!watcher.isReachable) return false;
      JSON.stringify(data);
      const numbers = data.logs.map(({ id }) => parseInt(id.split('-')[1] ?? '', 36));
      watcher.frames.push([type, data.session_id, ...numbers]);
      return true;
    },
  });
  return watcher;
}

const numbers = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i);

test('the oldest entries make room, by number and by size', () => {
  const buffer = new LogBufferService();
  write(buffer, 501);
  const ids = buffer.getRecentLogs().map(({ id }) => id.split('-')[1]);
  expect(ids).toHaveLength(500);
  expect([ids[0], ids.at(-1)]).toEqual(['2', 'dx']);

  const size = buffer.getStats().estimatedMemoryBytes / 500;
  const small = new LogBufferService({ maxMemoryBytes: size * 3.5 });
  write(small, 10);
  expect(small.getStats().entryCount).toBe(3);
  write(small, 1, { data: { text: 'x'.repeat(10_000) } });
  expect(small.getStats().entryCount).toBe(1);
});

test('live entries travel in batches of 20 or after 100 ms', () => {
  const buffer = new LogBufferService();
  const { frames } = watch(buffer);
  buffer.startStreaming('s1', 'admin');
  write(buffer, 25);
  expect(frames).toEqual([['tv_log_batch', 's1', ...numbers(1, 20)]]);
  vi.advanceTimersByTime(100);
  expect(frames.slice(1)).toEqual([['tv_log_batch', 's1', ...numbers(21, 25)]]);

  write(buffer, 1);
  buffer.startStreaming('s2', 'admin');
  write(buffer, 1);
  buffer.stopStreaming();
  write(buffer, 30);
  vi.runAllTimers();
  expect(frames.slice(2)).toEqual([
    ['tv_log_batch', 's1', 26],
    ['tv_log_batch', 's2', 27],
  ]);
});

test('the filters hold for the history and for live entries', () => {
  const buffer = new LogBufferService();
  const { frames } = watch(buffer);
  const writeSome = () => {
    write(buffer, 1, { level: 'error' });
    write(buffer, 1, { level: 'error', tag: 'HTTP' });
    write(buffer, 1, { level: 'info' });
  };
  writeSome();
  vi.advanceTimersByTime(1000);

  const sentWith = (filters: Parameters<LogBufferService['startStreaming']>[2]) => {
    frames.length = 0;
    buffer.startStreaming('s', 'admin', filters);
    buffer.sendBufferedLogs();
    writeSome();
    buffer.stopStreaming();
    const sent = frames.map(([type, , ...entries]) => [type, entries.length]);
    buffer.clearBuffer();
    writeSome();
    vi.advanceTimersByTime(1000);
    return sent;
  };
  const both = (count: number) => [
    ['tv_log_buffer', count],
    ['tv_log_batch', count],
  ];
  expect(sentWith(null)).toEqual(both(3));
  expect(sentWith({ levels: ['error'], tags: [] })).toEqual(both(2));
  expect(sentWith({ levels: ['error'], tags: ['HTTP', 'web-socket'] })).toEqual(both(1));
  expect(sentWith({ since: new Date().toISOString() })).toEqual([['tv_log_batch', 3]]);
  expect(sentWith({ since: 'ontem' })).toEqual([]);
});

test('what a broken connection holds up is sent later, within limits', () => {
  const buffer = new LogBufferService();
  const watcher = watch(buffer);
  buffer.startStreaming('s', 'admin');
  watcher.isReachable = false;
  write(buffer, 60);
  watcher.isReachable = true;
  write(buffer, 1);
  expect(watcher.frames).toEqual([['tv_log_batch', 's', ...numbers(1, 61)]]);

  watcher.isReachable = false;
  write(buffer, 61);
  watcher.isReachable = true;
  write(buffer, 1);
  expect(watcher.frames[1]).toEqual(['tv_log_batch', 's', ...numbers(103, 123)]);
});

test('a socket that logs what it sends does not keep the stream going', () => {
  const buffer = new LogBufferService();
  const { frames } = watch(buffer, { onSend: () => write(buffer, 1, { level: 'debug' }) });
  write(buffer, 1);
  buffer.startStreaming('s', 'admin');
  write(buffer, 1);
  buffer.sendBufferedLogs();
  write(buffer, 1);
  vi.advanceTimersByTime(10_000);
  expect(frames).toEqual([
    ['tv_log_buffer', 's', 1, 2],
    ['tv_log_batch', 's', 3, 4],
  ]);
});

test('an entry that JSON cannot hold does not block the stream', () => {
  const buffer = new LogBufferService();
  const { frames } = watch(buffer);
  buffer.startStreaming('s', 'admin');
  const node: Record<string, unknown> = { name: 'a' };
  node['parent'] = node;
  write(buffer, 1, { data: { node, size: 1n, next: null, _boot: 'b_1' } });
  vi.advanceTimersByTime(100);
  expect(frames).toEqual([['tv_log_batch', 's', 1]]);
  expect(buffer.getRecentLogs()[0]?.data).toEqual({
    node: { name: 'a', parent: '[Circular]' },
    size: { _serializationError: expect.any(String) as string },
    next: null,
    _boot: 'b_1',
  });
});

test('an observer that fails keeps nobody from hearing', () => {
  const buffer = new LogBufferService();
  const heard: string[] = [];
  buffer.subscribe(() => {
    throw new Error('falhou');
  });
  const leave = buffer.subscribe(({ message }) => heard.push(message));
  write(buffer, 1);
  leave();
  write(buffer, 1);
  expect(heard).toEqual(['Linha']);
});
