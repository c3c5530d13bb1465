/*
 * Drives the whole socket service against in-memory sockets and storage on a fake clock, so that
 * minutes of waiting take no real time. `setUp` builds the service with spies for the owner's
 * callbacks, and its helpers open a connection, let it stabilize or measure the time to the next
 * attempt. The tests then play the server's part by accepting, failing, ending or sending on the
 * newest socket, and check what was sent, told and scheduled. They cover the life of a connection,
 * the waits after a loss, late events of old sockets, removal by the server, frames and the
 * background.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { BatchQueueService } from '../queue/batchQueueService';
import type { SocketEnvelope } from './socketTypes';
import { linkedScreen } from './testing/linkedScreen';
import { WebSocketService } from './WebSocketService';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  // Takes the random share out of the reconnect waits, so that the tests can expect exact numbers.
  vi.spyOn(Math, 'random').mockReturnValue(0);
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp({ isPaired = true } = {}) {
  const { screen } = linkedScreen();
  if (!isPaired) {
    Object.assign(screen, { token: null, isAuthenticated: false, awaitsPairing: true, canReport: false });
  }
  const { sockets, storage } = createMemoryDevice();
  // An object rather than a plain value, because the service asks through a closure and a test can
  // switch the mode after construction.
  const mode = { isAccount: true };
  const batchQueue = new BatchQueueService(storage);
  const forceWipe = vi.fn(async () => true);
  const service = new WebSocketService(
    'wss://server/ws',
    { shouldConnectToBackend: () => mode.isAccount, getAppMode: () => 'account' },
    { openSocket: sockets.open, batchQueue, identity: { forceWipe }, screen },
  );
  const told = { open: vi.fn(), close: vi.fn(), error: vi.fn(), message: vi.fn(), reconnected: vi.fn() };
  service.onConnectionOpen(told.open);
  service.onConnectionClose(told.close);
  service.onConnectionError(told.error);
  service.onMessageReceived(told.message);
  service.onReconnectionSuccess(told.reconnected);
  const phases: string[] = [];
  service.onConnectionChanged(({ phase }) => phases.push(phase));

  const connect = () => {
    service.connect();
    sockets.newest.accept();
    return sockets.newest;
  };
  const connectStably = async () => {
    const socket = connect();
    await vi.advanceTimersByTimeAsync(2000);
    return socket;
  };
  /** How long until the next socket is opened. */
  const nextAttemptMs = async () => {
    // Detects an attempt by the number of sockets ever opened, so it also works while the previous
    // socket is still pending or dead.
    const opened = sockets.opened.length;
    // `performance.now` doesn't jump when a test sets the date with `setSystemTime`, so the
    // measured wait stays right there too.
    const start = performance.now();
    while (sockets.opened.length === opened) {
      // Without a live socket or a scheduled reconnect no new socket would ever come, and the loop
      // would never end. Throwing turns that into a plain failure.
      if (!service.hasLiveSocket() && !service.hasReconnectScheduled()) throw new Error('Nothing reconnects');
      await vi.advanceTimersToNextTimerAsync();
    }
    return Math.round(performance.now() - start);
  };
  return {
    service,
    sockets,
    screen,
    mode,
    batchQueue,
    forceWipe,
    told,
    phases,
    connect,
    connectStably,
    nextAttemptMs,
  };
}

const typesSent = ({ sent }: { sent: string[] }) =>
  sent.map((text) => (JSON.parse(text) as SocketEnvelope).type);

describe('a connection', () => {
  test('carries its own work only once it has held for 2 s', async () => {
    const { service, told, connect } = setUp();
    const socket = connect();
    expect(told.open).toHaveBeenCalledOnce();
    expect(service.isConnectedWs()).toBe(true);
    // One millisecond short of the stabilization delay: the owner already knows of the open, but
    // nothing has been sent.
    await vi.advanceTimersByTimeAsync(1999);
    expect(socket.sent).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(typesSent(socket)).toEqual(['heartbeat', 'tv_device_sync']);
    expect(told.reconnected).not.toHaveBeenCalled();
  });

  test('asks for a pairing code by itself on an unpaired screen', async () => {
    const { connectStably } = setUp({ isPaired: false });
    const socket = await connectStably();
    // Code generation is due 2000 ms after stabilization, so these 3000 ms cover it.
    await vi.advanceTimersByTimeAsync(3000);
    expect(typesSent(socket)).toEqual(['heartbeat', 'tv_code_register']);
  });

  test('is opened once, and not at all for a screen that lives without the server', async () => {
    const { service, sockets, mode, connectStably } = setUp();
    mode.isAccount = false;
    service.connect();
    expect(sockets.opened).toHaveLength(0);
    expect(vi.getTimerCount()).toBe(0);

    mode.isAccount = true;
    service.connect();
    // Repeated calls are tried in each state of the socket: connecting here, then just opened,
    // then stable. None of them may open a second one.
    service.connect();
    expect(service.hasLiveSocket()).toBe(true);
    sockets.newest.accept();
    service.connect();
    await vi.advanceTimersByTimeAsync(2000);
    service.connect();
    expect(sockets.opened).toHaveLength(1);
    sockets.newest.end();
    await connectStably();
    expect(sockets.opened).toHaveLength(2);
  });

  test('that can’t be created is reported and tried again', async () => {
    const { service, sockets, told, nextAttemptMs } = setUp();
    sockets.refusal = new Error('no sockets left');
    service.connect();
    expect(told.error).toHaveBeenCalledWith(expect.objectContaining({ message: 'no sockets left' }));
    expect(service.connection).toMatchObject({ phase: 'waiting', attempts: 1 });
    expect(await nextAttemptMs()).toBe(2000);
  });

  test('ends for good at the caller’s wish', async () => {
    const { service, told, phases, batchQueue, connectStably } = setUp();
    const socket = await connectStably();
    service.disconnect();
    expect(told.close).toHaveBeenCalledOnce();
    // The socket was let go by `disconnect`, so it is no longer the current one and its frame is
    // dropped.
    socket.receive({ type: 'playlist_updated' });
    expect(told.message).not.toHaveBeenCalled();
    // Gives a late close event of the socket its chance to arrive; the owner must not be told of
    // the same end twice.
    await vi.advanceTimersByTimeAsync(0);
    expect(told.close).toHaveBeenCalledOnce();
    expect(phases).toEqual(['connecting', 'open', 'stable', 'closed']);
    expect(service.hasReconnectScheduled()).toBe(false);
    expect(batchQueue.getPendingCount()).toBe(2);
    // The queue is shut down before the timers are counted, so that the zero speaks for the
    // service.
    await batchQueue.destroy();
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe('after a loss', () => {
  test('it waits longer each time, without end, until a connection holds', async () => {
    const { sockets, told, connectStably, nextAttemptMs } = setUp();
    const socket = await connectStably();
    socket.end(1006);
    const waits: number[] = [];
    for (let i = 0; i < 12; i += 1) {
      waits.push(await nextAttemptMs());
      // An error followed by its close is one failed attempt. If both counted, the waits would
      // grow twice as fast.
      sockets.newest.fail();
      sockets.newest.end(1006);
    }
    // The wait doubles from 2000 to 16,000; the next doubling would give 32,000 and is held at
    // 30,000 for all the attempts that follow.
    expect(waits).toEqual([2000, 4000, 8000, 16_000, ...Array<number>(8).fill(30_000)]);

    await nextAttemptMs();
    sockets.newest.accept();
    await vi.advanceTimersByTimeAsync(2000);
    expect(told.reconnected).toHaveBeenCalledOnce();
    // The connection lives long enough to count as a normal one, so the loss after it starts again
    // at 2000.
    await vi.advanceTimersByTimeAsync(60_000);
    sockets.newest.end(1006);
    expect(await nextAttemptMs()).toBe(2000);
  });

  test('it waits longer each time also for a server that lets it in and loses it soon', async () => {
    const { sockets, connect, nextAttemptMs } = setUp();
    connect();
    const waits: number[] = [];
    // Each life of 5000 ms outlasts stabilization, which resets the attempts, so it is the streak
    // of short lives that makes the waits grow. The life of 60,000 ms ends the streak: the wait
    // after it is 2000, and so is the one after the next short life.
    for (const livedMs of [5000, 5000, 5000, 5000, 5000, 5000, 60_000, 5000]) {
      await vi.advanceTimersByTimeAsync(livedMs);
      sockets.newest.end(1006);
      waits.push(await nextAttemptMs());
      sockets.newest.accept();
    }
    expect(waits).toEqual([2000, 4000, 8000, 16_000, 30_000, 30_000, 2000, 2000]);
  });

  test('an attempt that neither opens nor fails is given up', async () => {
    const { service, sockets, nextAttemptMs } = setUp();
    // From here on closing a socket brings no close event, as on a platform that stays silent, so
    // the service has to end the attempt by itself.
    sockets.closeAtOnce = false;
    service.connect();
    // The sum is the time that the attempt is given plus the pause before the next one.
    expect(await nextAttemptMs()).toBe(15_000 + 2000);
    expect(await nextAttemptMs()).toBe(17_000 + 4000);
  });

  test('an attempt that opens just before it would be given up is as good as any', async () => {
    const { service, sockets } = setUp();
    service.connect();
    // Stabilization ends at 16,000 ms, past the 15,000 at which a pending attempt is given up, so
    // that limit must no longer apply once the socket is open.
    await vi.advanceTimersByTimeAsync(14_000);
    sockets.newest.accept();
    await vi.advanceTimersByTimeAsync(2000);
    expect(service.connection.phase).toBe('stable');
  });

  test('a dead link that never reports its end is replaced, at once when somebody asks for it', async () => {
    const { service, sockets, told, connectStably, nextAttemptMs } = setUp();
    sockets.closeAtOnce = false;
    const dead = await connectStably();
    // 120,000 ms of silence until the link is given up, then the usual first pause of 2000.
    expect(await nextAttemptMs()).toBe(120_000 + 2000);
    expect(told.close).toHaveBeenCalledOnce();

    sockets.newest.accept();
    await vi.advanceTimersByTimeAsync(2000);
    // Steps from timer to timer until the silence of the second connection is noticed, which
    // leaves a reconnect waiting and no live socket.
    while (service.isConnectedWs()) await vi.advanceTimersToNextTimerAsync();
    const opened = sockets.opened.length;
    expect(service.hasLiveSocket()).toBe(false);
    expect(service.cancelReconnectSchedule()).toBe(true);
    service.connect();
    expect(sockets.opened).toHaveLength(opened + 1);
    sockets.newest.accept();
    // The first socket reports its end only now, two connections later. It is stale, so the
    // current connection stays up.
    dead.end(1006);
    expect(service.isConnectedWs()).toBe(true);
  });

  test('the pauses are the same when the date is set back', async () => {
    const { sockets, connectStably, nextAttemptMs } = setUp();
    const socket = await connectStably();
    // The date now lies before the moment at which the socket opened, so a lifetime worked out
    // from dates would be negative. The wait must still be the ordinary first one.
    vi.setSystemTime(0);
    socket.end(1006);
    expect(await nextAttemptMs()).toBe(2000);
    sockets.newest.accept();
    await vi.advanceTimersByTimeAsync(60_000);
    vi.setSystemTime(1);
    sockets.newest.end(1006);
    expect(await nextAttemptMs()).toBe(2000);
  });

  test('the screen says again what it does, also after a loss that it wanted', async () => {
    const { service, batchQueue, told, connectStably } = setUp();
    batchQueue.setStreamingMode('streaming');
    told.reconnected.mockImplementation(() => service.sendStatusNotification('ONLINE', 'reconnected'));
    await connectStably();
    expect(told.reconnected).not.toHaveBeenCalled();
    // The next stable connection counts as a reconnection although the owner itself ended the
    // previous one, so the status is sent again.
    service.disconnect();
    const { sent } = await connectStably();
    const playing = { operational_state: 'PLAYING', current_mediaId: 'm1', is_playing: true };
    // The heartbeat comes first because stabilization starts it before it reports the
    // reconnection.
    expect(sent.slice(0, 2).map((text) => JSON.parse(text) as unknown)).toMatchObject([
      { type: 'heartbeat', data: playing },
      { type: 'tv_status_notify', data: { status: 'ONLINE', ...playing } },
    ]);
  });

  test('connections that close at once lead to long waits', async () => {
    const { sockets, connect, nextAttemptMs } = setUp();
    connect().end(1000);
    const waits: number[] = [];
    for (let i = 0; i < 3; i += 1) {
      waits.push(await nextAttemptMs());
      sockets.newest.accept();
      sockets.newest.end(1000);
    }
    // A single instant close is treated like any loss. The second in a row raises the wait to
    // 60,000, and the third doubles it.
    expect(waits).toEqual([2000, 60_000, 120_000]);
  });

  test('a back-off asked for by the server holds for one attempt', async () => {
    const { sockets, told, connectStably, nextAttemptMs } = setUp();
    const socket = await connectStably();
    socket.receive({ type: 'error', code: 'RAPID_RECONNECT_THROTTLED', retry_after_s: 90 });
    expect(told.message).not.toHaveBeenCalled();
    socket.end(1000);
    // The 90 seconds from the frame replace the ordinary wait once. The next loss goes on with the
    // doubling, at 4000 for the second attempt.
    expect(await nextAttemptMs()).toBe(90_000);
    sockets.newest.end(1006);
    expect(await nextAttemptMs()).toBe(4000);
  });

  test('screens that were lost together spread over the wait, also over one that the server asks for', async () => {
    const { sockets, connectStably, nextAttemptMs } = setUp();
    const socket = await connectStably();
    // Set only after the connection is up. A value of 0.5 adds half of the base wait: 90,000
    // becomes 135,000, and 4000 becomes 6000.
    vi.mocked(Math.random).mockReturnValue(0.5);
    socket.receive({ type: 'error', code: 'RAPID_RECONNECT_THROTTLED', retry_after_s: 90 });
    socket.end(1006);
    expect(await nextAttemptMs()).toBe(135_000);
    sockets.newest.end(1006);
    expect(await nextAttemptMs()).toBe(6000);
  });

  test('a second scheduling takes the place of the first, and either can be cancelled', async () => {
    const { service, nextAttemptMs } = setUp();
    service.scheduleReconnect(1006);
    service.scheduleReconnect(1006);
    // Both calls count as attempts, so the wait is that of the second, 4000, and the first timer
    // no longer fires at 2000.
    expect(await nextAttemptMs()).toBe(4000);
    service.disconnect();
    service.scheduleReconnect(1006);
    expect(service.cancelReconnectSchedule()).toBe(true);
    expect(service.cancelReconnectSchedule()).toBe(false);
    expect(service.hasReconnectScheduled()).toBe(false);
  });

  test('callbacks that fail don’t keep it from reconnecting', async () => {
    const { told, connect, nextAttemptMs } = setUp();
    // One callback rejects and the other throws, so both ways of failing are covered.
    told.open.mockRejectedValue(new Error('open'));
    told.close.mockImplementation(() => {
      throw new Error('close');
    });
    connect().end(1006);
    expect(await nextAttemptMs()).toBe(2000);
  });
});

test('events of a replaced socket leave the current one alone', async () => {
  const { service, sockets, told, connectStably } = setUp();
  // Keeps the old socket from reporting its end at once, so that its events can be delivered later
  // by hand.
  sockets.closeAtOnce = false;
  const old = await connectStably();
  service.disconnect();
  service.connect();
  const current = sockets.newest;
  // `disconnect` has already told the owner of one close, which must not count against the old
  // socket's events.
  told.close.mockClear();
  // The old socket's events are played twice: first while its successor is still connecting, then
  // after that one has opened.
  for (const open of [() => undefined, () => current.accept()]) {
    open();
    old.receive({ type: 'medias_updated' });
    old.fail();
    old.onclose?.({ code: 1006 });
    old.onopen?.({});
  }
  await vi.advanceTimersByTimeAsync(2000);
  expect(service.isConnectedWs()).toBe(true);
  expect(typesSent(current)).toContain('heartbeat');
  expect([told.close, told.error, told.message].flatMap(({ mock }) => mock.calls)).toEqual([]);
  expect(service.hasReconnectScheduled()).toBe(false);
});

test('a socket that opens after it was let go is closed again', () => {
  const { service, sockets, told } = setUp();
  service.connect();
  service.disconnect();
  const close = vi.spyOn(sockets.newest, 'close');
  // The handler is called directly, as a platform would that finishes connecting too late.
  sockets.newest.onopen?.({});
  expect(close).toHaveBeenCalledOnce();
  expect(told.open).not.toHaveBeenCalled();
  expect(vi.getTimerCount()).toBe(0);
});

describe('a close by which the server removes the screen', () => {
  test('is left to the owner, and any other with its code is an ordinary loss', async () => {
    const { service, forceWipe, connect, nextAttemptMs } = setUp();
    const removed = vi.fn();
    service.onDefinitiveUnpairCallback(removed);
    // The code alone doesn't decide. With this reason the close leads to a normal reconnect after
    // 2000 ms, while the reason used below reaches the owner.
    connect().end(4001, 'tv_id_revocation_in_flight');
    expect(await nextAttemptMs()).toBe(2000);
    service.disconnect();
    connect().end(4001, 'tv_unpaired');
    expect(removed.mock.calls).toEqual([['tv_unpaired']]);
    expect(service.hasReconnectScheduled()).toBe(false);
    // The owner's callback took the removal without failing, so the service leaves the identity
    // alone.
    expect(forceWipe).not.toHaveBeenCalled();
  });

  test('wipes the identity and reconnects when the owner can’t take it', async () => {
    const { service, forceWipe, connect } = setUp();
    service.onDefinitiveUnpairCallback(() => {
      throw new Error('no store');
    });
    // The fallback fails as well, and even then a reconnect has to be scheduled, or the screen
    // would stay offline.
    forceWipe.mockRejectedValueOnce(new Error('no storage'));
    connect().end(4001, 'tv_deleted_by_owner');
    await vi.advanceTimersByTimeAsync(0);
    expect(forceWipe).toHaveBeenCalledWith('websocket.definitive_unpair_4001');
    expect(service.hasReconnectScheduled()).toBe(true);
  });
});

describe('frames', () => {
  test('status events wait for the batch while nobody watches, also when disconnected', async () => {
    const { service, batchQueue, connectStably } = setUp();
    expect(service.sendStatusNotification('ONLINE', 'early')).toBe(false);
    expect(service.sendStatusNotification('OFFLINE')).toBe(true);
    expect(service.sendMessage({ type: 'media_playing', data: { id: 'm1' } })).toBe(true);
    expect(service.sendMessage({ type: 'tv_op_result' })).toBe(false);
    await vi.advanceTimersByTimeAsync(0);
    // The two accepted messages, OFFLINE and `media_playing`, are the ones waiting. ONLINE and
    // `tv_op_result` were refused without a connection.
    expect(batchQueue.getPendingCount()).toBe(2);

    const socket = await connectStably();
    socket.sent.length = 0;
    batchQueue.setStreamingMode('streaming');
    expect(service.sendStatusNotification('ONLINE', 'watched')).toBe(true);
    // The fake clock hasn't moved since the message was sent, so both timestamps in it equal this
    // one.
    const timestamp = new Date().toISOString();
    expect(socket.sent.map((text) => JSON.parse(text) as unknown)).toEqual([
      {
        type: 'tv_status_notify',
        data: {
          status: 'ONLINE',
          tvId: 'tv-1',
          timestamp,
          reason: 'watched',
          operational_state: 'PLAYING',
          current_mediaId: 'm1',
          is_playing: true,
          token: 'jwt',
        },
        timestamp,
      },
    ]);
    service.disconnect();
    // In streaming mode nothing is put aside for the batch, so without a socket even OFFLINE is
    // refused, unlike at the start of this test.
    expect(service.sendStatusNotification('OFFLINE')).toBe(false);
  });

  test('one that can’t be written is refused', async () => {
    const { service, connectStably } = setUp();
    await connectStably();
    const circular: Record<string, unknown> = {};
    // An object that contains itself can't be turned into JSON. The caller must get false rather
    // than an exception.
    circular['self'] = circular;
    expect(service.sendMessage({ type: 'tv_op_result', data: circular })).toBe(false);
  });

  test('only those that are for this screen count as its server’s life', async () => {
    const { service, told, connectStably } = setUp();
    const socket = await connectStably();
    socket.receive({ type: 'pong' });
    // A frame arrives every second, but for another screen than `tv-1`. If such frames counted as
    // activity, the connection would never be given up.
    const foreign = setInterval(() => socket.receive({ type: 'medias_updated', tvId: 'tv-2' }), 1000);
    await vi.advanceTimersByTimeAsync(120_000);
    clearInterval(foreign);
    expect(service.isConnectedWs()).toBe(false);
    expect(told.message.mock.calls).toEqual([[{ type: 'pong' }]]);
  });

  test('a consumer that fails loses only its frame', async () => {
    const { told, connectStably } = setUp();
    const socket = await connectStably();
    told.message.mockImplementationOnce(() => {
      throw new Error('handler');
    });
    socket.receive({ type: 'playlist_updated' });
    socket.receive({ type: 'playlist_updated' });
    expect(told.message).toHaveBeenCalledTimes(2);
  });
});

describe('in the background', () => {
  test('the heartbeat rests, and the time there is no silence of the server', async () => {
    const { service, connectStably } = setUp();
    const socket = await connectStably();
    socket.receive({ type: 'pong' });
    service.handleAppStateChange('active');
    service.handleAppStateChange('background');
    service.handleAppStateChange('inactive');
    socket.sent.length = 0;
    // Five times the silence after which a connection in the foreground is given up.
    await vi.advanceTimersByTimeAsync(600_000);
    expect(socket.sent).toEqual([]);
    service.handleAppStateChange('active');
    expect(typesSent(socket)).toEqual(['heartbeat']);
    // Less than the 120,000 ms limit when counted from the return, but far beyond it when counted
    // from the last `pong`.
    await vi.advanceTimersByTimeAsync(90_000);
    expect(service.isConnectedWs()).toBe(true);
  });

  test('a connection lost there comes back on return', () => {
    const { service } = setUp();
    // There is no connection at this point, and going to the background schedules none. The return
    // does.
    service.handleAppStateChange('background');
    expect(service.hasReconnectScheduled()).toBe(false);
    service.handleAppStateChange('active');
    expect(service.hasReconnectScheduled()).toBe(true);
  });
});
