import { expect, test } from 'vitest';

import { createMemoryDevice } from '../platform/memory';
import { type BootSignals, classifyBoot, decideAppGap } from './bootClassifier';
import { ACCOUNT_KEYS } from './persistence/storedKeys';
import { persistHeartbeat, readBootStaleness } from './supervision/appHeartbeatPersistence';

const reload = (reason: string, source = 'test') => ({ reason, source, ts: 0 });

test.each<[string, Partial<BootSignals>, string, number]>([
  ['never ran before', {}, 'cold_first', 0],
  ['crashed just now', { hadPreviousHeartbeat: true, heartbeatStalenessMs: 20_000 }, 'crash_recovery', 0],
  ['was without power', { hadPreviousHeartbeat: true, heartbeatStalenessMs: 120_900 }, 'crash_recovery', 120],
  ['took an update', { lastReload: reload('ota_update'), heartbeatStalenessMs: 500_000 }, 'ota_reload', 0],
  ['recovered by one', { lastReload: reload('error_recovery_ota') }, 'ota_reload', 0],
  ['restarts at night', { lastReload: reload('x', 'scheduledReloadService') }, 'scheduled_reload', 0],
  ['lost its decoder', { lastReload: reload('codec_death_spiral') }, 'graceful_reload', 0],
])('a screen that %s', (_, given, reason, gap) => {
  const signals = { lastReload: null, hadPreviousHeartbeat: false, heartbeatStalenessMs: 0, ...given };
  const classification = classifyBoot(signals);
  expect(classification.reason).toBe(reason);
  expect(decideAppGap(signals, classification)).toEqual({ emit: gap > 0, durationSec: gap });
});

test('a busy disk doesn’t hide how long a screen was off', async () => {
  const { storage } = createMemoryDevice();
  storage.entries.set(ACCOUNT_KEYS.APP_HEARTBEAT, '1000');
  let load = () => {};
  const clock = { now: () => 601_000, loaded: new Promise<void>((resolve) => (load = resolve)) };
  const staleness = readBootStaleness(storage, clock);
  persistHeartbeat(storage, clock);
  load();
  expect(await staleness).toEqual({ hadPrevious: true, stalenessMs: 600_000 });
});
