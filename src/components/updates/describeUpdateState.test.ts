import { expect, test } from 'vitest';

import { useUpdateManagerStore, type UpdateStatus } from '../../services/updates/updateStatus';
import { describeUpdateState } from './describeUpdateState';

const NOW = Date.UTC(2030, 0, 1);
const TEN_MINUTES = 600_000;

test.each<[string, boolean, Partial<UpdateStatus>]>([
  ['downloading', false, { isDownloading: true, updateError: 'x' }],
  ['pending', false, { isUpdatePending: true, isUpdateAvailable: true }],
  ['available', true, { isUpdateAvailable: true, isCheckingForUpdate: true }],
  ['checking', false, { isCheckingForUpdate: true, updateError: 'x' }],
  ['error', true, { updateError: 'x', isOnline: false }],
  ['offline', true, { isOnline: false }],
  // A firewall that blocks the platform's test doesn't block our server.
  ['up-to-date', false, { isInternetReachable: false }],
  ['up-to-date', false, { lastSuccessfulCheckAt: NOW - TEN_MINUTES }],
  ['stale', true, { lastSuccessfulCheckAt: NOW - TEN_MINUTES - 1 }],
  ['stale', true, { lastSuccessfulCheckAt: 0 }],
])('%s, needs attention: %s, %o', (health, needsAttention, status) => {
  const whole = { ...useUpdateManagerStore.getInitialState(), lastSuccessfulCheckAt: NOW, ...status };
  expect(describeUpdateState(whole, NOW)).toMatchObject({ health, needsAttention });
});
