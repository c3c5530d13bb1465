import * as v from 'valibot';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { RadioPlaybackDeltaSchema } from '../../contracts/apiContracts';
import { isRadioAudio, radioUpdate, type RadioOrder } from '../../../simulator/service/radio/programmes';
import { Television } from '../../stores/tv/testing/Television';

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});
afterEach(() => void vi.useRealTimers());

async function pairedTelevision(): Promise<Television> {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  return tv;
}

function sendRadio(tv: Television, order: Partial<RadioOrder> = {}): string {
  const data = radioUpdate({ programme: 'morning', isOn: true, volume: 0.8, ...order }, tv.server.now());
  tv.server.send(tv.state.tvId, { type: 'radio_config_update', data });
  return data.version;
}

const lastState = (tv: Television) => tv.heard('radio_state').at(-1)?.data;
const requested = (tv: Television, part: string) =>
  tv.device.server.requests.findIndex(({ url }) => url.includes(part));

test('the service hears which programme plays, also that a lost song has come, and again after a restart', async () => {
  const tv = await pairedTelevision();
  await tv.pass(MINUTE);
  tv.server.conditions.radioTrouble = 'portal';
  const version = sendRadio(tv);
  await tv.pass(MINUTE);
  expect(lastState(tv)).toMatchObject({ applied_version: null });
  tv.server.recover();
  await tv.pass(5 * MINUTE);
  expect(lastState(tv)).toMatchObject({ applied_version: version, missing_audio_ids: [] });

  tv.server.notebook.notes.length = 0;
  tv.loseNetwork();
  await tv.restart();
  const { useRadioStore } = await import('./radioStore');
  expect(useRadioStore.getState()).toMatchObject({ version, config: { enabled: true } });
  tv.findNetwork();
  await tv.pass(MINUTE);
  expect(lastState(tv)).toMatchObject({ applied_version: version, missing_audio_ids: [] });
  const off = sendRadio(tv, { isOn: false });
  await tv.pass(1000);
  expect(lastState(tv)).toMatchObject({ applied_version: off, missing_audio_ids: [] });
});

/** What the service hears of the radio from now on. */
function listenToReports(tv: Television) {
  const heard = { events: 0, plays: 0, onAirSec: 0 };
  const { reports } = tv.server;
  const add = reports.add.bind(reports);
  vi.spyOn(reports, 'add').mockImplementation((kind, tvId, body) => {
    add(kind, tvId, body);
    if (kind === '/api/metrics/play/batch') {
      const { events } = v.parse(v.object({ events: v.array(v.object({ mediaId: v.string() })) }), body);
      heard.events += events.filter(({ mediaId }) => isRadioAudio(mediaId)).length;
    }
    if (kind !== 'radio/metrics') return;
    const { plays, interleaves, onAirSec } = v.parse(RadioPlaybackDeltaSchema, body);
    heard.plays += plays + interleaves;
    heard.onAirSec += onAirSec;
  });
  return heard;
}

test('songs that stand still don’t count as time on the air', async () => {
  const tv = await pairedTelevision();
  const heard = listenToReports(tv);
  // After a second of sound each.
  tv.sounds.troubles.set('radio-audios', 'stuck');
  sendRadio(tv);
  await tv.pass(30 * MINUTE);
  sendRadio(tv, { isOn: false });
  await tv.pass(5 * MINUTE);
  expect(heard.onAirSec).toBeGreaterThan(10);
  expect(heard.onAirSec).toBeLessThan(60);
});

test('the service’s counts agree with the plays that it has heard of', async () => {
  const tv = await pairedTelevision();
  const heard = listenToReports(tv);
  sendRadio(tv);
  await tv.pass(30 * MINUTE);
  sendRadio(tv, { isOn: false });
  await tv.pass(5 * MINUTE);
  expect(heard.plays).toBeGreaterThan(50);
  expect(heard.plays).toBe(heard.events);
  expect(heard.onAirSec).toBeGreaterThan(29 * 60);
  expect(heard.onAirSec).toBeLessThanOrEqual(31 * 60);
});

test('a new screen on a weak line shows its first picture before it fetches songs', async () => {
  const tv = new Television();
  await tv.start();
  tv.server.conditions.mediaTrouble = 'stall';
  await tv.pair();
  sendRadio(tv);
  await tv.pass(MINUTE);
  expect(requested(tv, '/media/')).toBeGreaterThan(0);
  expect(requested(tv, '/api/radio/audios/')).toBe(-1);
  tv.server.recover();
  await tv.pass(5 * MINUTE);
  expect(requested(tv, '/api/radio/audios/')).toBeGreaterThan(0);
});

test('a removed screen keeps no song, no programme and no count of its former owner', async () => {
  const tv = await pairedTelevision();
  await tv.pass(MINUTE);
  sendRadio(tv);
  await tv.pass(MINUTE);
  expect(tv.memory).toContain('manha-1');
  tv.server.remove(tv.state.tvId);
  await tv.pass(5 * MINUTE);
  expect(tv.memory).not.toContain('manha-1');
  expect(tv.device.files.disk.list('file:///data/documents')).not.toContain('radio-audios');
});
