// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { updateBus } from '../../lib/updateBus';
import { current } from '../../platform/current';
import { useNativeUpdateStore } from '../../services/nativeUpdateService';
import { registerInteractiveUi } from '../../services/remoteControl/interactiveUi';
import { keyStack } from '../../services/remoteControl/KeyStack';
import { safeReload } from '../../services/safeReload';
import { useUpdateManagerStore, type UpdateStatus } from '../../services/updates/updateStatus';
import { useTVStore } from '../../stores/tv/tvStore';
import { usePanelKeys } from '../remoteControl/usePanelKeys';
import { HiddenUpdateButton } from './HiddenUpdateButton';
import { UpdateOverlays } from './UpdateOverlays';
import * as badge from './UpdateStatusBadge';

const updates = vi.hoisted(() => ({
  checkForUpdate: vi.fn(async () => {}),
  downloadUpdate: vi.fn(async () => {}),
  applyUpdate: vi.fn(async () => 'failed'),
  dismissUpdate: vi.fn(),
  getSystemHealthStatus: () => ({ isSystemHealthy: true, systemMessages: [] }),
}));
vi.mock('../../services/safeReload');
vi.mock('../../hooks/useUpdateManager', () => ({
  useUpdateManager: () => ({ updateStatus: useUpdateManagerStore(), ...updates }),
}));
// Ends the movements of the drawing library at once.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'test'));

beforeAll(() => keyStack.start());

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  useTVStore.setState({ authenticated: true });
  render(<UpdateOverlays onButtons={vi.fn()} />);
});

afterEach(() => {
  cleanup();
  useUpdateManagerStore.setState(useUpdateManagerStore.getInitialState(), true);
  useNativeUpdateStore.setState(useNativeUpdateStore.getInitialState(), true);
  vi.useRealTimers();
});

const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));

const press = (key: string) => act(async () => current.remoteControl.press(key));

const learn = (status: Partial<UpdateStatus>) =>
  act(async () => useUpdateManagerStore.setState({ isEnabled: true, ...status }));

const open = () => act(async () => updateBus.emit({ type: 'showHeader' }));
const headings = () => screen.queryAllByRole('heading').map((heading) => heading.textContent);
const buttons = () => screen.queryAllByRole('button').map((button) => button.textContent);
const focused = () => document.activeElement?.textContent;

const OFFER = {
  isUpdateAvailable: true,
  updateCreatedAt: '2030-05-01T03:00:00Z',
  availableVersion: 'a1b2c3d4e5',
};
const PENDING = { ...OFFER, isUpdateAvailable: false, isUpdatePending: true };

test.each([
  ['an offer', () => learn(OFFER)],
  ['a downloaded update', () => learn(PENDING)],
  ['a header that somebody forgot', open],
])('%s leaves the picture free a minute after the last key', async (_name, show) => {
  await show();
  await pass(40);
  expect(headings()).toHaveLength(1);
  await press('up');
  await pass(59);
  screen.getByText('Saindo em 1s');
  await pass(1);
  expect(headings()).toEqual([]);
});

test('an update that was sent away stays away, the next one shows', async () => {
  await learn(OFFER);
  await pass(60);
  await learn(PENDING);
  expect(headings()).toEqual([]);
  await learn({ ...OFFER, isUpdatePending: false, updateCreatedAt: '2030-05-02T03:00:00Z' });
  screen.getByText('Nova versão disponível para download. (fecha em 60s)');
  await press('back');
  expect(headings()).toEqual([]);
  expect(updates.dismissUpdate).toHaveBeenCalledOnce();
  // Whoever asks for it sees it all the same, and refuses nothing by going back.
  await open();
  expect(headings()).toEqual(['🔄 Atualização disponível']);
  await press('back');
  expect(headings()).toEqual([]);
  expect(updates.dismissUpdate).toHaveBeenCalledOnce();
});

test('an update never opens by itself over a screen that uses the keys', async () => {
  const leave = registerInteractiveUi('question');
  await learn(OFFER);
  expect(headings()).toEqual([]);
  await open();
  expect(headings()).toHaveLength(1);
  await press('back');
  await learn({ ...OFFER, updateCreatedAt: '2030-05-02T03:00:00Z' });
  expect(headings()).toEqual([]);
  await act(async () => leave());
  expect(headings()).toHaveLength(1);
});

test('an update leaves the code free for whoever reads it', async () => {
  useTVStore.setState({ authenticated: false });
  await learn(OFFER);
  expect(headings()).toEqual([]);
  await act(async () => useTVStore.setState({ authenticated: true }));
  expect(headings()).toHaveLength(1);
});

test('an update waits until a panel over the content is closed', async () => {
  const onBack = vi.fn();
  const panel = renderHook(() => usePanelKeys({ onBack, onForgotten: onBack }));
  await learn(OFFER);
  await press('back');
  expect(onBack).toHaveBeenCalledOnce();
  panel.unmount();
  await pass(1);
  expect(headings()).toHaveLength(1);
});

test('the first button does what it says', async () => {
  await learn(OFFER);
  expect(buttons()).toEqual(['Baixar Atualização', 'Lembrar Depois']);
  expect(focused()).toBe('Baixar Atualização');
  fireEvent.click(screen.getByText('Baixar Atualização'));
  expect(updates.downloadUpdate).toHaveBeenCalledOnce();

  // A newer one is offered while the last one waits.
  await learn({ ...PENDING, isUpdateAvailable: true });
  fireEvent.click(screen.getByText('Instalar Agora'));
  expect(updates.applyUpdate).toHaveBeenCalledOnce();
  expect(updates.downloadUpdate).toHaveBeenCalledOnce();
});

test('opened without an update, it offers to close first, and can restart the logic', async () => {
  await open();
  expect(focused()).toBe('Fechar');
  fireEvent.click(screen.getByText('Reinstalar App'));
  expect(safeReload).toHaveBeenCalledExactlyOnceWith('manual_reinstall', 'UpdateHeader', { force: true });
  fireEvent.click(screen.getByText('Fechar'));
  expect(headings()).toEqual([]);
  expect(updates.dismissUpdate).not.toHaveBeenCalled();
});

test('OK opens the header where there is nothing else to choose, but never over what the shop shows', async () => {
  render(<HiddenUpdateButton />);
  const hidden = screen.getByLabelText<HTMLButtonElement>('Atualizações');
  useTVStore.setState({ authenticated: true, configMode: 'price_table' });
  fireEvent.click(hidden);
  await pass(1);
  expect(headings()).toEqual([]);

  useTVStore.setState({ authenticated: false });
  fireEvent.click(hidden);
  await pass(1);
  expect(headings()).toHaveLength(1);
  expect(updates.checkForUpdate).toHaveBeenCalledOnce();
  // The focus doesn't go back to where nobody sees it while there are buttons.
  expect(hidden.tabIndex).toBe(-1);
  await press('back');
  expect(hidden.tabIndex).toBe(0);
});

test('a header that fails is only told to whoever opened it, and comes back', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const failing = vi.spyOn(badge, 'UpdateStatusBadge').mockImplementation(() => {
    throw new Error('broken');
  });
  await learn(OFFER);
  expect(document.body.textContent).toBe('');
  await open();
  screen.getByText('Sistema de updates temporariamente indisponível');
  failing.mockRestore();
  await pass(11);
  expect(headings()).toEqual(['🔄 Atualização disponível']);
});

test('whoever reads of a failure needn’t wait for the next try', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const failing = vi.spyOn(badge, 'UpdateStatusBadge').mockImplementation(() => {
    throw new Error('broken');
  });
  const choose = (label: string) => act(async () => fireEvent.click(screen.getByLabelText(label)));
  await learn(OFFER);
  await open();
  await choose('Tentar Novamente');
  await choose('Continuar sem Updates');
  screen.getByText('Updates Desabilitados');
  failing.mockRestore();
  await choose('OK');
  expect(headings()).toEqual(['🔄 Atualização disponível']);
});

test('the banner follows a package, and tells each news for a minute once', async () => {
  const follow = (status: Partial<ReturnType<typeof useNativeUpdateStore.getState>>) =>
    act(async () => useNativeUpdateStore.setState(status));
  const banner = () => document.querySelector('[aria-live]')?.getAttribute('aria-label');
  const progress = () => document.querySelector('[aria-valuenow]')?.getAttribute('aria-valuenow');

  await follow({ isDownloading: true, targetVersion: '1.2.0', targetVersionCode: 12, downloadProgress: 42 });
  expect(banner()).toBe('Baixando atualização do app. Versão 1.2.0');
  expect(progress()).toBe('42');
  await pass(61);
  expect(banner()).toBeUndefined();

  await follow({ isDownloading: false, isInstalling: true, method: 'assisted' });
  expect(banner()).toBe(
    'Instalando atualização. Confirme a instalação na tela que será exibida (use o controle).',
  );
  await follow({ isInstalling: false, error: 'offline' });
  expect(banner()).toBe('Falha na atualização do app. offline');
  expect(progress()).toBeUndefined();
  await pass(61);
  // The next attempts of the same package.
  await follow({ error: null, isDownloading: true });
  await follow({ isDownloading: false, error: 'offline' });
  await pass(1);
  expect(banner()).toBeUndefined();
  await follow({ targetVersionCode: 13 });
  expect(banner()).toBe('Falha na atualização do app. offline');
});
