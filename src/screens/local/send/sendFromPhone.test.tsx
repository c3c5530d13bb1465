// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../../lib/sleep';
import type { LocalUploadServer } from '../../../platform';
import { current as device } from '../../../platform/current';
import { LOCAL_MEDIA_DIR } from '../../../services/localUpload/mediaPersister';
import { keyStack } from '../../../services/remoteControl/KeyStack';
import { useLocalPlaylistStore } from '../../../stores/localPlaylistStore';
import { SendFromPhoneScreen } from './SendFromPhoneScreen';

const PNG = Buffer.from('89504e470d0a1a0a', 'hex');
const TEMPORARY = 'file:///data/cache/body';

/** What the package's server has been told, in order. */
let calls: string[];
const onClose = vi.fn();

beforeAll(() => keyStack.start());

beforeEach(() => {
  vi.useFakeTimers();
  // The device is shared by the tests, so it is reset before the server is put in; the other way
  // round, the reset could take the server away again.
  device.reset();
  calls = [];
  onClose.mockReset();
  // Plays the native server and notes what it is told, so a test can compare the order of the
  // calls. `setPageHtml` leaves no note.
  device.nativeServices.provided.LocalUploadServer = {
    start: async () => {
      calls.push('start');
      return { host: '10.0.0.7', port: 8080 };
    },
    stop: async () => void calls.push('stop'),
    // Makes one string of an answer: `false 2 wrong_code` is a refusal with two attempts left, and
    // `true 1 null` an acceptance without a reason.
    resolveAuth: async (_, ok, attemptsLeft, reason) => void calls.push(`${ok} ${attemptsLeft} ${reason}`),
    setUploadAuthorized: async (isAuthorized) => void calls.push(isAuthorized ? 'open' : 'closed'),
    setPageHtml: async () => undefined,
  } satisfies LocalUploadServer;
});

afterEach(async () => {
  cleanup();
  // Unmounting sets off asynchronous work, which has to finish while the clock is still fake.
  await vi.advanceTimersByTimeAsync(0);
  vi.useRealTimers();
});

/**
 * With 0 the clock stands still, but due timers and waiting promises run, and `act` lets React
 * draw the result before the next check.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
const shows = (text: string) => screen.queryAllByText(text, { exact: false }).length > 0;
const show = async () => {
  // The store outlives a test. Read anew from the emptied files, it can't bring in items of the
  // test before.
  await useLocalPlaylistStore.getState().refresh();
  const drawn = render(<SendFromPhoneScreen onClose={onClose} />);
  await pass();
  return drawn;
};
const press = async (name: string) => {
  fireEvent.click(screen.getByRole('button', { name }));
  await pass();
};
/**
 * As drawn, with its hyphen; `send` takes the hyphen out.
 */
const code = () => screen.getByLabelText(/^Código de acesso/).textContent ?? '';
const attempt = async (text: string) => {
  device.nativeServices.emit('localUploadAuthAttempt', { ticket: 't', code: text });
  await pass();
};
/** As the page does, which puts the code before the name. */
const send = async (declaredType: string, proof = code().replace('-', ''), tempPath = TEMPORARY) => {
  // The file is there before the event, because the event speaks of a body that has already been
  // written.
  device.files.put(tempPath, PNG);
  // With the code `ABC-234` the declared name would be `ABC234pão.png`.
  const file = { tempPath, declaredType, declaredName: `${proof}pão.png`, size: PNG.length };
  device.nativeServices.emit('localUploadReceived', file);
  return file;
};

test('a phone finds the screen, shows its code and sends a picture into the playlist', async () => {
  await show();
  expect(screen.getByText('10.0.0.7:8080')).toBeTruthy();
  await attempt('errado');
  expect(shows('2 tentativa(s) restante(s)')).toBe(true);
  await attempt(code());
  expect(shows('Celular conectado')).toBe(true);
  await send('image/png');
  await pass();
  expect(shows('Mídia recebida!')).toBe(true);
  expect(useLocalPlaylistStore.getState().items).toMatchObject([{ type: 'image' }]);
  // The order matters: uploads are closed before the server starts, open after the right code, and
  // closed again before it stops. A right code uses up an attempt too, which is why 1 is left
  // after the wrong one had left 2.
  expect(calls).toEqual(['closed', 'start', 'false 2 wrong_code', 'true 1 null', 'open', 'closed', 'stop']);
});

test('says what was wrong with a file, deletes it, and offers a new code', async () => {
  await show();
  await attempt(code());
  // The bytes are the same as in the test before; the declared type alone gets the file refused.
  await send('image/gif');
  await pass();
  expect(shows('Formato não suportado')).toBe(true);
  expect(await device.files.info(TEMPORARY)).toEqual({ exists: false });
  await press('Tentar novamente');
  // A new session starts with three attempts, although one was used in the last.
  expect(shows('3 tentativa(s)')).toBe(true);
});

test.each([
  [5000, 500],
  [300, 100],
  [100, 20],
  [10, 5],
])('with %i MB free, a phone may send %i', async (free, limit) => {
  const setMaxUploadBytes = vi.fn(async () => undefined);
  // The server of `beforeEach` lacks this method, so the other tests also show that the screen
  // works without it.
  Object.assign(device.nativeServices.provided.LocalUploadServer ?? {}, { setMaxUploadBytes });
  vi.spyOn(device.files, 'freeSpace').mockResolvedValueOnce(free * 1024 ** 2);
  await show();
  // Both sides are bytes. The limit isn't a fixed share of the free space: 300 MB allow 100, 100
  // MB just 20, and 10 MB still 5.
  expect(setMaxUploadBytes).toHaveBeenLastCalledWith(limit * 1024 ** 2);
});

test('a file that nobody waits for is deleted', async () => {
  await show();
  // The name carries the right code, but no phone has given it through an attempt, and that isn't
  // enough.
  await send('image/png');
  await pass();
  expect(await device.files.info(TEMPORARY)).toEqual({ exists: false });
  expect(useLocalPlaylistStore.getState().items).toEqual([]);
});

test('what a stranger in the network sends is deleted, and the phone that has the code still sends its own', async () => {
  await show();
  const right = code();
  await attempt(right);
  // It has a path of its own, so its deletion can't be confused with what happens to the right
  // phone's file.
  const { tempPath } = await send('image/png', 'AAAAAA', `${TEMPORARY}2`);
  await pass();
  expect(await device.files.info(tempPath)).toEqual({ exists: false });
  expect(calls.at(-1)).toBe('open');
  // Its page was loaded anew meanwhile.
  await attempt(right);
  // The first right attempt left 2, so a 1 proves that the second was accepted as well.
  expect(calls).toContain('true 1 null');
  // The package may tell of a file twice.
  device.nativeServices.emit('localUploadReceived', await send('image/png', right.replace('-', '')));
  await pass();
  expect(shows('Mídia recebida!')).toBe(true);
  expect(useLocalPlaylistStore.getState().items).toHaveLength(1);
});

test.each<[string, () => unknown, string]>([
  ['three wrong codes', async () => [await attempt('a'), await attempt('b'), await attempt('c')], 'errado'],
  ['five minutes', () => pass(300_000), 'O tempo para o envio acabou'],
  [
    'a trip to another application',
    () => act(() => device.applicationState.change('inactive')),
    'interrompido',
  ],
])('after %s the screen offers a new code', async (_, happen, text) => {
  await show();
  await happen();
  await pass();
  expect(shows(text)).toBe(true);
  expect(calls).toContain('stop');
  // Brings the third case back to the front; the other two were there all along.
  device.applicationState.change('active');
  await press('Tentar novamente');
  // Six characters and the hyphen.
  expect(code()).toHaveLength(7);
});

test('a file that comes while somebody leaves is in the playlist, and not in the way', async () => {
  const { unmount } = await show();
  await attempt(code());
  // Read while the screen is still there, since `code` takes it from what is drawn.
  const proof = code().replace('-', '');
  unmount();
  // No time passes between the unmounting and this event, so the file arrives while the session is
  // still closing.
  const { tempPath } = await send('image/png', proof);
  await pass();
  expect(await device.files.info(tempPath)).toEqual({ exists: false });
  expect(useLocalPlaylistStore.getState().items).toHaveLength(1);
});

test('leaving closes the server, also one that is still opening', async () => {
  const { unmount } = await show();
  const { LocalUploadServer } = device.nativeServices.provided;
  // A phone has its page open.
  vi.spyOn(LocalUploadServer!, 'stop').mockImplementationOnce(async () => {
    calls.push('stop');
    await sleep(2000);
  });
  await act(async () => device.remoteControl.press('back'));
  // Checked while `stop` still has its two seconds to go: the screen mustn't wait for the server.
  expect(onClose).toHaveBeenCalledOnce();
  await pass(2000);
  unmount();
  // The back key and the unmounting both end the session, but the server is told just once.
  expect(calls).toEqual(['closed', 'start', 'stop']);
  const quick = render(<SendFromPhoneScreen onClose={onClose} />);
  quick.unmount();
  await pass();
  // The second screen is gone before its start has settled. Equal counts mean that no server stays
  // open, whether or not it got as far as opening.
  expect(calls.filter((call) => call === 'start').length).toBe(
    calls.filter((call) => call === 'stop').length,
  );
});

test('a screen without a network, without the server or without room says so', async () => {
  const { provided } = device.nativeServices;
  provided.LocalUploadServer!.start = () => Promise.reject(new Error('Sem IP local'));
  // The first failure is thrown away and the second one checked, so the message also has to appear
  // after an earlier failed session.
  (await show()).unmount();
  await show();
  expect(shows('Conecte a TV à mesma rede Wi-Fi do celular.')).toBe(true);
  cleanup();
  delete provided.LocalUploadServer;
  await show();
  expect(shows('Recurso indisponível')).toBe(true);
  cleanup();
  // Ten files fill the playlist. Putting them straight into the folder is enough, as `show`
  // refreshes the store before it draws.
  for (let index = 0; index < 10; index += 1)
    device.files.put(`${LOCAL_MEDIA_DIR}upload_${index}_1.png`, PNG);
  await show();
  expect(shows('Playlist cheia')).toBe(true);
});
