// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import * as header from '../components/updates/useUpdateHeader';
import { useComboProgress } from '../services/remoteControl/comboProgress';
import { useUpdateManagerStore } from '../services/updates/updateStatus';
import { useTVStore } from '../stores/tv/tvStore';
import { Overlays } from './Overlays';

const VERSION = '1.24.13';
const SEQUENCE = { id: 'a', label: 'Configurações do sistema', progress: 1, total: 10 };

// With a locked screen there is no content to be seen, so the version may appear; the running
// sequence gives the technician's overlay something to show. `setState` merges, so these fields
// are set anew before each test and others stay as they were.
beforeEach(() => {
  useUpdateManagerStore.setState({ currentVersion: VERSION });
  useComboProgress.setState({ combos: [SEQUENCE] });
  useTVStore.setState({ authenticated: true, configMode: 'price_table', isScreenLocked: true });
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

test('whoever calls about a screen without a playlist can read its version, also on a locked one', async () => {
  render(<Overlays hasView />);
  screen.getByText(VERSION);
  // Unlocked, the same television shows its price table, and that counts as content.
  await act(async () => useTVStore.setState({ isScreenLocked: false }));
  expect(screen.queryByText(VERSION)).toBeNull();
});

test('over the splash or a crash there is only what a technician needs', () => {
  // Without a view, entries marked `needsView` aren't even mounted. The sequence isn't marked, the
  // version is.
  const { rerender } = render(<Overlays hasView={false} />);
  screen.getByText(SEQUENCE.label);
  expect(screen.queryByText(VERSION)).toBeNull();
  rerender(<Overlays hasView />);
  screen.getByText(VERSION);
});

test('what can’t be drawn takes nothing else down', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // The hook throws while the update header is drawn. That entry's own boundary falls back to
  // nothing, and its neighbours, each within another boundary, remain.
  vi.spyOn(header, 'useUpdateHeader').mockImplementation(() => {
    throw new Error('quebrou');
  });
  render(<Overlays hasView />);
  screen.getByText(SEQUENCE.label);
  screen.getByText(VERSION);
});
