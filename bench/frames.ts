/*
 * Floods a WebSocketService on an in-memory device with frames and measures two things: the time
 * for a second's worth, beside JSON.parse of the same texts, and the heap that remains taken after
 * many such seconds. The frames are made once and reused, so both timings see the same input. A
 * first round checks the number accepted before anything is timed.
 */
import { createMemoryDevice } from '../src/platform/memory';
import { BatchQueueService } from '../src/services/queue/batchQueueService';
import { screen } from '../src/services/screen';
import { WebSocketService } from '../src/services/websocket/WebSocketService';
import { heapKB, medianMs, type Figure } from './Figure';

const FRAMES_PER_SECOND = 1000;
/**
 * 200 rounds of 1000 frames make the 200,000 named in the figure.
 */
const SECONDS_KEPT = 200;
/** The last two of the five kinds below are dropped: one is another screen's, the other is no message. */
const ACCEPTED_PER_SECOND = (FRAMES_PER_SECOND * 3) / 5;

/** One second of a server that floods the screen: playlists, keepalives, another screen's frames, and rubbish. */
function flood(): string[] {
  const medias = Array.from({ length: 10 }, (_, i) => ({ id: `m${i}`, title: 'Oferta', duration: 15 }));
  const kinds = [
    { type: 'medias_updated', data: { medias } },
    { type: 'pong', requestId: 'hb_1_abcd' },
    { event: JSON.stringify({ type: 'playlist_updated', data: { medias } }) },
    { type: 'media_control', tvId: 'tv-2', data: { action: 'next' } },
    { data: { access_token: 'x'.repeat(300) } },
  ].map((frame) => JSON.stringify(frame));
  // The kinds take turns, so each makes up 200 of the 1000 frames, and the three accepted kinds
  // give 600.
  return Array.from({ length: FRAMES_PER_SECOND }, (_, i) => kinds[i % kinds.length] ?? '');
}

export async function figures(): Promise<Figure[]> {
  const { sockets, storage } = createMemoryDevice();
  const service = new WebSocketService(
    'wss://bench/ws',
    { shouldConnectToBackend: () => true, getAppMode: () => 'account' },
    {
      openSocket: sockets.open,
      batchQueue: new BatchQueueService(storage),
      screen: { ...screen, tvId: 'tv-1', token: 'jwt' },
    },
  );
  let accepted = 0;
  service.onMessageReceived(() => (accepted += 1));
  service.connect();
  // There is a socket to take only once connect has opened one.
  const socket = sockets.newest;
  socket.accept();

  const frames = flood();
  const receive = () => frames.forEach((frame) => socket.receive(frame));
  receive();
  // A service that dropped too much would look fast.
  if (accepted !== ACCEPTED_PER_SECOND) throw new Error(`${accepted} frames were accepted.`);
  const parse = () => frames.forEach((frame) => void JSON.parse(frame));
  const bare = { what: 'JSON.parse of the same frames', value: await medianMs(parse) };
  const value = await medianMs(receive);

  const before = heapKB();
  for (let i = 0; i < SECONDS_KEPT; i += 1) receive();
  // Taken before disconnect, which could let go of what the frames left behind.
  const kept = heapKB() - before;
  service.disconnect();

  return [
    { name: 'a second of 1000 incoming frames', value, unit: 'ms', bare },
    { name: 'memory kept by 200,000 incoming frames', value: kept, unit: 'KB' },
  ];
}
