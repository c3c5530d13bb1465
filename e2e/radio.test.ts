import { afterEach, expect, test, vi } from 'vitest';

import { radioUpdate } from '../simulator/service/radio/programmes';
import { sleep } from '../src/lib/sleep';
import { Television } from './Television';

/** Longer than a song. */
const LISTENING_MS = 30_000;

let tv: Television;

afterEach(() => tv.stop());

test('song follows song without a silence between them, and the switch silences the radio at once', async () => {
  tv = await Television.start();
  const recording = await tv.recordSound();
  const screen = tv.service.pair(await tv.pairingCode());
  const tvId = screen?.tvId ?? '';
  if (screen) screen.playlist = [];
  const send = (isOn: boolean) => {
    const data = radioUpdate({ programme: 'afternoon', isOn, volume: 0.8 }, Date.now());
    return tv.service.send(tvId, { type: 'radio_config_update', data });
  };
  await vi.waitUntil(() => send(true));
  const isHeard = async () => (await recording.stretches()).at(-1)?.isSilent === false;
  await vi.waitUntil(isHeard, { timeout: 20_000 });
  await sleep(LISTENING_MS);

  const [, ...heard] = await recording.stretches();
  const silences = heard.filter(({ isSilent }) => isSilent).map(({ ms }) => ms);
  expect(Math.max(0, ...silences)).toBeLessThan(100);

  send(false);
  await sleep(1000);
  expect(await isHeard()).toBe(false);
});
