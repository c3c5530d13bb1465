/*
 * Follows a phone's upload through three stages: storing the received file, checking the access
 * code, and the session that ties one code to one run of the server. The storage tests put bytes
 * into the device's file store and look at what persistUploadedMedia leaves in the media folder.
 * The session tests run a real LocalUploadSession on a transport that opens by hand, so a start
 * can be caught halfway. Time is faked and the device reset before each test, because the tests
 * count on an empty folder and reach expiry without waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../platform/current';
import { LocalUploadAccessCode } from './localUploadAccessCode';
import { LocalUploadSession, PlaylistFullError } from './localUploadSession';
import type { ServerHandle } from './localUploadTransport';
import {
  deleteLocalMedia,
  deleteUnfinishedMedia,
  listLocalMedia,
  LOCAL_MEDIA_DIR,
  persistUploadedMedia,
} from './mediaPersister';
import { MAX_UPLOAD_BYTES } from './uploadLimits';

const TEMPORARY = 'file:///data/cache/body';
const PNG = Buffer.from('89504e470d0a1a0a0000000d', 'hex');
const JPEG = Buffer.from('ffd8ff', 'hex');
const MP4 = Buffer.from('0000001866747970', 'hex');
const WEBP = Buffer.from('RIFF....WEBPVP8 ');
const SOUND = Buffer.from('RIFF....WAVEfmt ');

beforeEach(() => {
  // The stored names carry this time, so the pattern upload_1800000000000_… below has to change
  // with it.
  vi.useFakeTimers({ now: 1_800_000_000_000 });
  device.reset();
});
afterEach(() => void vi.useRealTimers());

/**
 * The size can be declared apart from the bytes, which lets a test exceed the limit without
 * allocating 500 MB. The declared name has a path, an accent and a false extension, none of which
 * may reach the stored name.
 */
function receive(declaredType: string, bytes: Uint8Array, size = bytes.length) {
  device.files.put(TEMPORARY, bytes);
  const tempPath = TEMPORARY.replace('file://', '');
  return persistUploadedMedia({ tempPath, declaredType, declaredName: '../../pão.exe', size });
}

test.each([
  ['image/jpeg', JPEG, 'jpg'],
  ['image/png', PNG, 'png'],
  ['image/webp', WEBP, 'webp'],
  ['video/mp4', MP4, 'mp4'],
  ['video/webm', Buffer.from('1a45dfa3', 'hex'), 'webm'],
])('stores %s under a name of its own', async (type, bytes, extension) => {
  expect(await receive(type, bytes)).toMatchObject({ ok: true });
  const names = (await listLocalMedia()).map(({ fileName }) => fileName);
  // With two files the joined names would contain a comma and miss the anchored pattern, so this
  // also proves that there is just one.
  expect(names.join()).toMatch(new RegExp(`^upload_1800000000000_\\d{1,6}\\.${extension}$`));
});

test('the newest comes first, also when the clock has been set back', async () => {
  await receive('image/png', PNG);
  // The second file now gets an earlier time than the first and must still be listed before it.
  vi.setSystemTime(0);
  const newest = await receive('image/jpeg', JPEG);
  expect(newest).toMatchObject({ ok: true, fileName: (await listLocalMedia())[0]?.fileName });
});

// The size column is undefined where the real length will do. WAVE shares its first four bytes,
// RIFF, with WebP, so a check of those alone would let the sound through.
test.each<[string, string, Uint8Array, number | undefined, string]>([
  ['an empty file before its type', 'text/plain', new Uint8Array(), undefined, 'Arquivo vazio.'],
  ['what is too large', 'image/png', PNG, MAX_UPLOAD_BYTES + 1, 'Arquivo maior que 500 MB.'],
  ['another type', 'image/gif', PNG, undefined, 'Formato não suportado'],
  ['a picture that is none', 'image/webp', SOUND, undefined, 'não corresponde'],
  ['one type as another', 'image/jpeg', PNG, undefined, 'não corresponde'],
])('refuses %s, and leaves nothing of it', async (_, type, bytes, size, text) => {
  const result = await receive(type, bytes, size);
  expect(result.ok ? 'stored' : result.error).toContain(text);
  // A refusal has to remove the received body too, not just keep it out of the media folder.
  expect(await device.files.info(TEMPORARY)).toEqual({ exists: false });
  expect(await listLocalMedia()).toEqual([]);
});

test('ten files are enough, whoever put them there; only a phone’s can be deleted', async () => {
  for (let index = 0; index < 10; index += 1) device.files.put(`${LOCAL_MEDIA_DIR}foto${index}.png`, PNG);
  device.files.put(`${LOCAL_MEDIA_DIR}half.tmp`, PNG);
  // An empty file of a wrong type gets the answer about the full playlist, so capacity is checked
  // before the file itself.
  expect(await receive('text/plain', new Uint8Array())).toEqual({
    ok: false,
    error: 'Playlist cheia (10 mídias). Remova uma para enviar outra.',
  });
  expect(await deleteLocalMedia('foto1.png')).toBe(false);
  // Starts like a phone's file name but leads to another file, so the whole name has to match.
  expect(await deleteLocalMedia('upload_1_2.png/../foto1.png')).toBe(false);
  await deleteUnfinishedMedia();
  // Eleven files were put there: only half.tmp is gone, and both refused deletions left foto1.png
  // alone.
  expect(await device.files.list(LOCAL_MEDIA_DIR)).toHaveLength(10);
});

test('the code takes what people make of it, three times at most', () => {
  const codes = new LocalUploadAccessCode(device.random);
  const { code, display } = codes.generate(0);
  expect(display).toMatch(/^[A-HJ-NP-Z2-9]{3}-[A-HJ-NP-Z2-9]{3}$/);
  expect(codes.validate('', 1)).toMatchObject({ reason: 'wrong_code', attemptsLeft: 2 });
  expect(codes.validate('ABC-10I', 1)).toMatchObject({ reason: 'wrong_code', attemptsLeft: 1 });
  // The third attempt is the last one allowed; being right, it still uses up the count and leaves
  // 0.
  expect(codes.validate(` ${display.toLowerCase()} `, 1)).toEqual({ valid: true, attemptsLeft: 0 });
  codes.consume();
  expect(codes.validate(code, 1)).toMatchObject({ reason: 'no_active_code' });
  const next = codes.generate(0);
  // The moment of expiry itself is already too late. The new code also starts with fresh attempts,
  // or the reason would be another.
  expect(codes.validate(next.code, next.expiresAt)).toMatchObject({ reason: 'expired' });
});

/** With a server that opens when the test says so. */
function createSession() {
  let isRunning = false;
  // Does nothing until the transport's start replaces it.
  let open: (handle: ServerHandle) => void = () => undefined;
  const session = new LocalUploadSession(new LocalUploadAccessCode(device.random));
  session.configureTransport({
    start: () =>
      new Promise((resolve) => {
        open = (handle) => {
          isRunning = true;
          resolve(handle);
        };
      }),
    stop: async () => {
      isRunning = false;
    },
    isRunning: () => isRunning,
  });
  const start = async () => {
    const starting = session.start();
    // Lets the session get past the stop it begins with and call the transport. Opened earlier,
    // the placeholder would run and the start would wait forever.
    await vi.advanceTimersByTimeAsync(0);
    open({ host: '10.0.0.7', port: 80 });
    const { accessCode } = await starting;
    return accessCode?.code ?? '';
  };
  const opens = () => open({ host: '10.0.0.7', port: 80 });
  return { session, start, opens, isServing: () => isRunning };
}

test('a session takes one file after the right code, and closes its door behind it', async () => {
  const { session, start, isServing } = createSession();
  const code = await start();
  // The network corrects the date of a television that woke up in another year.
  vi.setSystemTime(Date.UTC(2040, 0, 1));
  expect(session.getSnapshot()).toMatchObject({ state: 'awaiting_code', url: 'http://10.0.0.7:80' });
  expect(session.submitCode(code)).toEqual({ ok: true, attemptsLeft: 2 });
  // Whoever else tries doesn't end it any more.
  expect(session.submitCode('wrong')).toMatchObject({ ok: false, attemptsLeft: 1 });
  // The third attempt discards the code, yet the session stays authorized and can still complete.
  expect(session.submitCode('wrong')).toMatchObject({ ok: false, attemptsLeft: 0 });
  await session.completeUpload('a.png');
  expect(session.submitCode(code)).toMatchObject({ ok: false, reason: 'no_active_session' });
  expect(session.getSnapshot()).toMatchObject({
    state: 'consumed',
    endReason: 'completed',
    receivedFileName: 'a.png',
  });
  expect(isServing()).toBe(false);
});

// The columns are the attempts made, the milliseconds until the end, and its reason. One attempt
// means the right code, three mean wrong ones.
test.each<[string, number, number, string]>([
  ['without a code', 0, 300_000, 'expired'],
  ['without a file', 1, 600_000, 'expired'],
  ['with three wrong codes', 3, 0, 'too_many_attempts'],
])('a session %s ends by itself', async (_, attempts, ms, endReason) => {
  const { session, start, isServing } = createSession();
  const code = await start();
  for (let index = 0; index < attempts; index += 1) session.submitCode(attempts === 1 ? code : 'wrong');
  if (ms > 0) {
    await vi.advanceTimersByTimeAsync(ms - 1);
    // For the authorized session this also shows that the code's own expiry at 300,000 ms no
    // longer ends it.
    expect(isServing()).toBe(true);
  }
  // Even with no time limit to reach, this is needed: the third wrong code is answered at once,
  // while the stop it causes finishes later.
  await vi.advanceTimersByTimeAsync(1);
  expect(session.getSnapshot()).toMatchObject({ state: 'stopped', endReason, attemptsLeft: 0 });
  expect(isServing()).toBe(false);
});

test('a server that opens after everybody has left is closed again', async () => {
  const { session, opens, isServing } = createSession();
  const starting = session.start();
  await vi.advanceTimersByTimeAsync(0);
  // Called while the server is still opening, so the stop has to wait for the opening before there
  // is anything to close.
  const stopping = session.stop();
  opens();
  await Promise.all([starting, stopping]);
  expect(isServing()).toBe(false);
  expect(session.getSnapshot()).toMatchObject({ state: 'stopped', accessCode: null });
});

test('a full playlist opens no server', async () => {
  const { session } = createSession();
  // Should the check be skipped, the start would hang, since nobody opens the server here.
  session.configureCapacityChecker(() => ({ isFull: true, remaining: 0 }));
  await expect(session.start()).rejects.toThrow(PlaylistFullError);
});
