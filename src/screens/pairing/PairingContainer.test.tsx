// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import NetworkSettingsModal from '../../components/network/NetworkSettingsModal';
import { current } from '../../platform/current';
import { keyStack } from '../../services/remoteControl/KeyStack';
import { useLocalModeStore } from '../../stores/localModeStore';
import { useNetworkSettingsStore } from '../../stores/networkSettingsStore';
import { performFactoryReset } from '../../stores/tv/tvResetService';
import { useTVStore } from '../../stores/tv/tvStore';
import { PairingContainer } from './PairingContainer';

// Mocked for each module that imports it, so the orphan check which PairingContainer runs gets the
// mock as well and no test does a real reset.
vi.mock('../../stores/tv/tvResetService');

const NO_MEDIA = 'Nenhuma mídia publicada para esta TV. Publique uma playlist no painel.';
const NO_ID = 'Pareamento incompleto. Recuperando automaticamente...';
const WAITING = 'Aguardando lista de mídias...';
const media = { id: 'm1', type: 'image' } as const;

beforeAll(() => keyStack.start());

// Fake before the first render, so that the interval and the clock of the orphan check run on the
// time that pass() hands out.
beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  cleanup();
  // The second argument replaces the whole state instead of merging, so actions that a test put
  // in, such as generateNewCode, go as well. The screen is unmounted before, and doesn't react to
  // it.
  useTVStore.setState(useTVStore.getInitialState(), true);
  vi.useRealTimers();
});

/**
 * The async variant lets promises settle between timers, and act applies the renders they cause
 * before the next expectation.
 */
async function pass(seconds: number) {
  await act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
}

/**
 * An empty tvId gives a login whose pairing is incomplete.
 */
function pair(tvId: string) {
  act(() => useTVStore.setState({ authenticated: true, connected: true, tvState: 'paired', tvId }));
}

test('the screen follows the store, and its retry button asks for a new code', () => {
  const generateNewCode = vi.fn(async () => {});
  useTVStore.setState({ generateNewCode, codeGenerationError: 'Sem resposta' });
  render(<PairingContainer />);
  fireEvent.click(screen.getByText('Tentar Novamente'));
  expect(generateNewCode).toHaveBeenCalledTimes(1);

  act(() => useTVStore.setState({ codeGenerationError: null, pairingCode: '482915' }));
  screen.getByText('482915');
  act(() => useTVStore.setState({ pairingCode: '', removalInProgress: true }));
  screen.getByText('Removendo TV e preparando novo pareamento...');
});

test('a paired screen says after a minute that nothing is published, until a media arrives', async () => {
  render(<PairingContainer />);
  pair('tv-1');
  // The clock is set once the network is there.
  vi.setSystemTime(Date.UTC(2040, 0, 1));
  await pass(55);
  screen.getByText(WAITING);
  // A dropped connection doesn't start the minute anew.
  act(() => useTVStore.setState({ connected: false }));
  act(() => useTVStore.setState({ connected: true }));
  // The reconnect at 55 s restarts the ten-second interval, so the next check falls at 65 s. The
  // message appears only because the wait is still counted from 0; counted from the reconnect it
  // would be 10 s.
  await pass(10);
  screen.getByText(NO_MEDIA);

  // One media ends the wait altogether. Once the list is empty again the minute starts from zero,
  // which is why 55 s more still show the waiting text.
  act(() => useTVStore.setState({ _rawMedias: [media] }));
  screen.getByText(WAITING);
  act(() => useTVStore.setState({ _rawMedias: [] }));
  await pass(55);
  screen.getByText(WAITING);
  await pass(600);
  screen.getByText(NO_MEDIA);
  // With an id there is no reset, even after more than ten minutes without media.
  expect(performFactoryReset).not.toHaveBeenCalled();
});

test('a paired screen without an id is reset after five minutes', async () => {
  // Signing out is what ends the checks. If the mock left the screen authenticated, each check
  // from 300 s on would ask for another reset and the single call expected below would fail.
  vi.mocked(performFactoryReset).mockImplementation(async (store) =>
    store.setState({ authenticated: false }),
  );
  render(<PairingContainer />);
  pair('');
  // The check at 290 s is the last one below the limit of 300 s; the next one resets.
  await pass(290);
  screen.getByText(NO_ID);
  expect(performFactoryReset).not.toHaveBeenCalled();
  await pass(3600);
  expect(performFactoryReset).toHaveBeenCalledExactlyOnceWith(useTVStore, {
    reason: 'orphan_missing_tv_id',
  });
});

test('Back closes the panel under which a removal has brought the code, and only then leads away from it', async () => {
  const back = () => act(async () => current.remoteControl.press('back'));
  const isOpen = () => useNetworkSettingsStore.getState().isVisible;
  useLocalModeStore.setState({ mode: 'account', hydrated: true });
  useNetworkSettingsStore.setState({ isVisible: true, isFeatureAvailable: true });
  const { rerender } = render(<NetworkSettingsModal key="panel" />);
  // The keys keep the panel mounted while the code screen is put in before it. So the code screen
  // is the later one to mount, though it lies beneath.
  rerender([<PairingContainer key="code" />, <NetworkSettingsModal key="panel" />]);
  await back();
  // The first press reaches the panel alone: the mode is untouched until the second one.
  expect([isOpen(), useLocalModeStore.getState().mode]).toEqual([false, 'account']);
  await back();
  expect(useLocalModeStore.getState().mode).toBe('unset');
});
