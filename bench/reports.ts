/*
 * Measures what LogBufferService.addLog costs its caller in three settings: the buffer alone, with
 * a batcher whose uploads succeed after 5 ms, and with one whose uploads fail while 10,000 lines
 * have piled up. Each setting has a buffer of its own, so no lines carry over, and the first
 * serves both figures as their baseline.
 */
import { createMemoryDevice } from '../src/platform/memory';
import { ContinuousLogBatcher } from '../src/services/continuousLogBatcher';
import { LogBufferService, type LogEntry } from '../src/services/logBuffer';
import { medianMs, type Figure } from './Figure';

const LINES = 100;
const BACKLOG = 10_000;

const line = (i: number): Omit<LogEntry, 'id'> => ({
  timestamp: new Date().toISOString(),
  level: 'info',
  tag: 'MEDIA-CACHE',
  message: `Mídia ${i} conferida`,
  data: { _boot: 'b-1', _session: 's-1', url: 'https://cdn.example.com/medias/oferta.mp4', size: 1_234_567 },
});

/** A loaded queue holds the line before the call returns. */
async function timeOfALine(buffer: LogBufferService): Promise<number> {
  const round = () => {
    for (let i = 0; i < LINES; i += 1) buffer.addLog(line(i));
  };
  // The first median is dropped, so that the one that counts comes from code that has already run.
  await medianMs(round);
  return (await medianMs(round)) / LINES;
}

/** What a log line costs its caller, from the call to the queue, while batches are on their way to the server. */
export async function figures(): Promise<Figure[]> {
  const bare = await timeOfALine(new LogBufferService());

  const online = new LogBufferService();
  const endpoint = {
    upload: () => new Promise((resolve) => setTimeout(() => resolve({ success: true }), 5)),
  };
  await new ContinuousLogBatcher(online, endpoint, createMemoryDevice().storage).start();
  const sending = await timeOfALine(online);

  const offline = new LogBufferService();
  const nobody = { upload: () => Promise.reject(new Error('network request failed')) };
  await new ContinuousLogBatcher(offline, nobody, createMemoryDevice().storage).start();
  for (let i = 0; i < BACKLOG; i += 1) offline.addLog(line(i));
  // The loop above never yields. This timer lets the promise callbacks that it left waiting run
  // now instead of within the timing.
  await new Promise((resolve) => setTimeout(resolve, 0));
  const full = await timeOfALine(offline);

  const beside = { what: 'the same line with the log buffer alone', value: bare };
  return [
    { name: 'A log line, from call to queue, while uploads run', value: sending, unit: 'ms', bare: beside },
    { name: `The same offline, with ${BACKLOG} lines waiting`, value: full, unit: 'ms', bare: beside },
  ];
}
