/*
 * Checks the two orphan rules against one table of facts, with rows just below and exactly at the
 * limits of one minute and five minutes.
 */
import { expect, test } from 'vitest';

import {
  detectOrphanPairing,
  type OrphanPairingFacts,
  type OrphanReason,
  shouldAutoRecoverOrphan,
} from './orphanPairing';

// Each row gives a name, the facts that differ, the reason expected and whether a reset is due. An
// id of one space must count as missing.
test.each<[string, Partial<OrphanPairingFacts>, OrphanReason | null, boolean]>([
  ['a screen that waits for its first playlist', { msWithoutMedia: 59_999 }, null, false],
  ['nothing published for a minute', { msWithoutMedia: 60_000 }, 'no_media_timeout', false],
  ['nothing published for hours', { msWithoutMedia: 1e7 }, 'no_media_timeout', false],
  ['nothing published, and nobody to ask', { connected: false }, null, false],
  ['no id yet', { tvId: '', msWithoutMedia: 59_999 }, null, false],
  ['no id for a minute', { tvId: ' ', msWithoutMedia: 60_000 }, 'missing_tv_id', false],
  ['no id for nearly five minutes', { tvId: '', msWithoutMedia: 299_999 }, 'missing_tv_id', false],
  ['no id for five minutes', { tvId: ' ', msWithoutMedia: 300_000 }, 'missing_tv_id', true],
  ['no id and no connection', { tvId: '', connected: false }, 'missing_tv_id', true],
  ['media without an id', { tvId: '', rawMediaCount: 1 }, null, false],
  ['not paired', { tvId: '', authenticated: false }, null, false],
])('%s', (_name, facts, reason, recovers) => {
  // The default wait of ten minutes is past both limits. A row that gives no time and still
  // expects null therefore owes it to its other facts, such as the lost connection.
  const all = {
    authenticated: true,
    connected: true,
    tvId: 'tv-1',
    rawMediaCount: 0,
    msWithoutMedia: 600_000,
    ...facts,
  };
  expect(detectOrphanPairing(all)).toBe(reason);
  expect(shouldAutoRecoverOrphan(all)).toBe(recovers);
});
