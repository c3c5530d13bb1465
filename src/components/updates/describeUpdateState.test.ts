import { expect, test } from 'vitest';

import { useUpdateManagerStore, type UpdateStatus } from '../../services/updates/updateStatus';
import { describeUpdateState } from './describeUpdateState';

const NOW = Date.UTC(2030, 0, 1);
const TEN_MINUTES = 600_000;

test.each<[string, Partial<UpdateStatus>]>([
  ['downloading', { isDownloading: true, updateError: 'x' }],
  ['pending', { isUpdatePending: true, isUpdateAvailable: true }],
  ['available', { isUpdateAvailable: true, isCheckingForUpdate: true }],
  ['checking', { isCheckingForUpdate: true, updateError: 'x' }],
  ['error', { updateError: 'x', isOnline: false }],
  ['offline', { isOnline: false }],
  // A firewall that blocks the platform's test doesn't block our server.
  ['up-to-date', { isInternetReachable: false }],
  ['up-to-date', { lastSuccessfulCheckAt: NOW - TEN_MINUTES }],
  ['stale', { lastSuccessfulCheckAt: NOW - TEN_MINUTES - 1 }],
  ['stale', { lastSuccessfulCheckAt: 0 }],
])('%s: %o', (health, status) => {
  const whole = { ...useUpdateManagerStore.getInitialState(), lastSuccessfulCheckAt: NOW, ...status };
  expect(describeUpdateState(whole, NOW).health).toBe(health);
});
