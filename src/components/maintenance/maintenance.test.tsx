// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { enterMaintenanceMode, exitMaintenanceMode } from '../../services/deviceControl/maintenanceMode';
import { formatClock } from './formatClock';
import { MaintenanceModeIndicator } from './MaintenanceModeIndicator';
import { useMaintenanceMode } from './useMaintenanceMode';

// Ends the movements of the drawing library at once.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'test'));

beforeEach(() => void vi.useFakeTimers());
// The window belongs to the service, not to the badge, so it has to be closed here or it would
// reach into the next test.
afterEach(() => {
  exitMaintenanceMode();
  cleanup();
  vi.useRealTimers();
});

const Badge = () => <MaintenanceModeIndicator state={useMaintenanceMode()} />;

// 59500 ms round up to 60 seconds, which carry into the minutes. 3909 seconds are one hour and 309
// seconds, hence 1:05:09.
test.each([
  [0, '00:00'],
  [-1, '00:00'],
  [1, '00:01'],
  [59_500, '01:00'],
  [3_600_000, '1:00:00'],
  [3_909_000, '1:05:09'],
])('%i ms are read as %s', (ms, text) => expect(formatClock(ms)).toBe(text));

test('the badge counts an open window down, also when the date is set, and goes with it', async () => {
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  // Undefined stands for no badge at all.
  const shown = () => screen.queryByRole('alert')?.getAttribute('aria-label');
  render(<Badge />);
  expect(shown()).toBeUndefined();

  act(() => enterMaintenanceMode({ durationMs: 62_000 }));
  expect(shown()).toMatch(/restante 01:02\.$/);
  // Moves the date far past the 62-second window without firing a timer. Only the two seconds that
  // follow may count, which leaves exactly the 60 that bring the warning.
  vi.setSystemTime(Date.now() + 10 * 86_400_000);
  await pass(2000);
  expect(shown()).toMatch(/restante 01:00\. Expirando em breve\.$/);

  // One second more than is left.
  await pass(61_000);
  expect(shown()).toBeUndefined();
});
