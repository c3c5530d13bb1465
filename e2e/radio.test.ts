import { afterEach, expect, test, vi } from 'vitest';

import { melody } from '../simulator/service/radio/tones';
import { sleep } from '../src/lib/sleep';
import { Television } from './Television';

const SONG_SECONDS = 3;
const FILES_HOST = 'https://media.quenvaris.com';

let tv: Television;

afterEach(() => tv.stop());

function song(number: number) {
  const path = `/tones/${number}.wav`;
  const file = melody([220 * number], SONG_SECONDS);
  tv.service.files.set(path, file);
  return {
    id: `tone-${number}`,
    typeSlug: 'musica',
    enabled: true,
    url: FILES_HOST + path,
    sizeBytes: file.length,
    checksum: String(number),
    energyStart: [-14],
    energyEnd: [-26],
    durationMs: SONG_SECONDS * 1000,
  };
}

test('song follows song without a silence between them, and the switch silences the radio at once', async () => {
  tv = await Television.start();
  const recording = await tv.recordSound();
  const screen = tv.service.pair(await tv.pairingCode());
  const tvId = screen?.tvId ?? '';
  if (screen) screen.playlist = [];
  const audios = [1, 2, 3].map(song);
  const send = (version: string, enabled: boolean) =>
    tv.service.send(tvId, { type: 'radio_config_update', data: { version, config: { enabled }, audios } });
  await vi.waitUntil(() => send('1', true));
  const isHeard = async () => (await recording.stretches()).at(-1)?.isSilent === false;
  await vi.waitUntil(isHeard, { timeout: 20_000 });
  await sleep(5 * SONG_SECONDS * 1000);

  const [, ...heard] = await recording.stretches();
  const silences = heard.filter(({ isSilent }) => isSilent).map(({ ms }) => ms);
  expect(Math.max(0, ...silences)).toBeLessThan(100);

  send('2', false);
  await sleep(1000);
  expect(await isHeard()).toBe(false);
});
