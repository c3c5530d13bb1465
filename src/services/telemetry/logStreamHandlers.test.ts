import { expect, test } from 'vitest';

import { LogBufferService } from '../logBuffer';
import { createLogStreamHandlers } from './logStreamHandlers';

function setUp() {
  const sent: [type: string, data: unknown][] = [];
  const buffer = new LogBufferService();
  const connection = { isOpen: true, refusals: 0 };
  const screen = {
    get isConnected() {
      return connection.isOpen;
    },
    send: (type: string, data: unknown) => {
      if (connection.isOpen) sent.push([type, data]);
      else connection.refusals += 1;
      return connection.isOpen;
    },
  };
  const handlers = createLogStreamHandlers(screen, buffer);
  const log = (message: string) =>
    buffer.addLog({ timestamp: new Date().toISOString(), level: 'info', tag: 'TEST', message, data: {} });
  const start = (data: object) => handlers.log_stream_start({ type: 'log_stream_start', data });
  const stop = (data: object) => handlers.log_stream_stop({ type: 'log_stream_stop', data });
  const fail = (data: object) => handlers.log_stream_error({ type: 'log_stream_error', data });
  const takeSent = () => sent.splice(0);
  return { buffer, connection, log, start, stop, fail, takeSent };
}

const anna = { sessionId: 's1', adminConnectionId: 'anna' };
const bruno = { sessionId: 's2', adminConnectionId: 'bruno' };

test('a session is confirmed, gets the history, and then the end of what it has seen', () => {
  const { log, start, stop, takeSent } = setUp();
  log('before');
  start(anna);
  expect(takeSent()).toEqual([
    ['tv_log_stream_started', { session_id: 's1', admin_connection_id: 'anna' }],
    ['tv_log_buffer', expect.objectContaining({ logs: [expect.objectContaining({ message: 'before' })] })],
  ]);
  log('meanwhile');
  stop({ sessionId: 's1' });
  expect(takeSent()).toEqual([
    ['tv_log_batch', expect.objectContaining({ logs: [expect.objectContaining({ message: 'meanwhile' })] })],
    ['tv_log_stream_stopped', { session_id: 's1', admin_connection_id: 'anna' }],
  ]);
});

test('a second session takes the place of the first, which gets its last lines', () => {
  const { buffer, log, start, takeSent } = setUp();
  start({ ...anna, includeBuffer: false });
  log('for anna');
  takeSent();
  start({ ...bruno, includeBuffer: false });
  expect(takeSent()).toEqual([
    ['tv_log_batch', expect.objectContaining({ admin_connection_id: 'anna' })],
    ['tv_log_stream_started', { session_id: 's2', admin_connection_id: 'bruno' }],
  ]);
  expect(buffer.getSessionId()).toBe('s2');
});

test('nobody opens a session without a name, or ends one that is not theirs', () => {
  const { buffer, start, stop, fail, takeSent } = setUp();
  start({ sessionId: 's1' });
  start({ adminConnectionId: 'anna' });
  expect(buffer.isCurrentlyStreaming()).toBe(false);
  start(anna);
  takeSent();
  stop(bruno);
  stop({ sessionId: 's1', adminConnectionId: 'bruno' });
  fail({ action: 'stop_streaming' });
  fail({ action: 'retry', sessionId: 's1' });
  expect(buffer.isCurrentlyStreaming()).toBe(true);
  fail({ action: 'stop_streaming', sessionId: 's1' });
  expect(buffer.isCurrentlyStreaming()).toBe(false);
  expect(takeSent()).toEqual([]);
});

test('without a connection the lines wait, and the socket has nothing to complain about', () => {
  const { connection, log, start, stop, takeSent } = setUp();
  start({ ...anna, includeBuffer: false });
  takeSent();
  connection.isOpen = false;
  for (let i = 0; i < 30; i += 1) log('offline');
  expect(connection.refusals).toBe(0);

  connection.isOpen = true;
  stop(anna);
  const thirty = Array.from({ length: 30 }, () => expect.objectContaining({ message: 'offline' }) as unknown);
  expect(takeSent()[0]).toEqual(['tv_log_batch', expect.objectContaining({ logs: thirty })]);
});
