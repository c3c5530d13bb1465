import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { isRadioAudio, radioUpdate } from '../../../simulator/service/radio/programmes';
import { Television } from './testing/Television';

const MINUTE = 60_000;
const NOON = Date.UTC(2026, 0, 5, 15);

let tv: Television;

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  tv = new Television();
});

afterEach(() => void vi.useRealTimers());

interface Told {
  mediaId?: string;
  eventType?: string;
  endedAt?: string;
  clientTimestamp?: string;
  durationSec?: number;
}

const told = (kind: string) =>
  tv.server.reports
    .of(`/api/metrics/${kind}/batch`)
    .latest.flatMap(({ body }) => (body as { events: Told[] }).events);

test('what a television tells of a day in 1970 carries the server’s time', async () => {
  tv.clockErrorMs = -NOON;
  await tv.start();
  await tv.pair();
  tv.server.sendPlaylist(tv.state.tvId, { medias: numberedPlaylist(2) });
  const programme = radioUpdate({ programme: 'morning', isOn: true, volume: 0.8 }, tv.server.now());
  tv.server.send(tv.state.tvId, { type: 'radio_config_update', data: programme });
  await tv.pass(10 * MINUTE);

  // Ten minutes without power, and the date is right when it returns.
  vi.setSystemTime(tv.server.now() + 10 * MINUTE);
  tv.clockErrorMs = 0;
  await tv.restart();
  await tv.pass(MINUTE);

  const songs = told('play').filter(({ mediaId }) => isRadioAudio(mediaId ?? ''));
  expect(songs.length).toBeGreaterThan(1);
  expect(told('play').length).toBeGreaterThan(songs.length);
  const events = [...told('play'), ...told('health-events'), ...told('system-events')];
  for (const { endedAt, clientTimestamp = endedAt } of events) {
    expect(Date.parse(clientTimestamp ?? '')).toBeGreaterThanOrEqual(NOON);
  }
  const [gap] = told('health-events').filter(({ eventType }) => eventType === 'app_gap');
  expect(gap?.durationSec).toBeGreaterThanOrEqual(600);
  expect(gap?.durationSec).toBeLessThan(700);
});
