import { create } from 'zustand';

import { guarded, guardedSync } from '../lib/guarded';
import { device } from '../platform';
import { getLogger } from '../services/logging/getLogger';
import { hasPairingHistory, type PairingHistorySnapshot } from './pairingHistory';

const log = getLogger('local-mode-store');

const KEY = '@quenvaris:app_mode';
const APP_MODES = ['unset', 'local', 'account'] as const;

/** Whether the screen plays what a phone sends it or what its account does; "unset" until somebody has chosen. */
export type AppMode = (typeof APP_MODES)[number];

export interface LocalModeStore {
  mode: AppMode;
  /** True once the stored mode is known. */
  hydrated: boolean;
  hydrate(): Promise<void>;
  setMode(mode: AppMode): Promise<void>;
  resetMode(): Promise<void>;
}

type PairingHistoryProvider = () => PairingHistorySnapshot | null | undefined;

let pairingHistory: PairingHistoryProvider = () => null;

/** To be called before the store is hydrated: the central store is out of this one's reach. */
export function configurePairingHistoryProvider(provider: PairingHistoryProvider): void {
  pairingHistory = provider;
}

export const useLocalModeStore = create<LocalModeStore>()((set, get) => ({
  mode: 'unset',
  hydrated: false,

  async hydrate() {
    if (get().hydrated) return;
    const stored = await guarded(log.error, 'Falha ao carregar modo — assumindo primeira execução', () =>
      device.storage.get(KEY),
    );
    // Somebody has chosen meanwhile.
    if (get().hydrated) return;
    if (stored === undefined) {
      set({ hydrated: true });
      return;
    }
    const candidate = APP_MODES.find((mode) => mode === stored) ?? 'unset';
    const mode = resolveModeOnHydrate(candidate, stored);
    set({ mode, hydrated: true });
    log.info('Modo de operação carregado', {
      mode,
      hadStored: stored !== null,
      promovido: mode !== candidate,
    });
  },

  async setMode(mode) {
    set({ mode, hydrated: true });
    log.info('Modo de operação definido', { mode });
    await guarded(log.error, 'Falha ao persistir modo (sessão atual não afetada)', () =>
      device.storage.set(KEY, mode),
    );
  },

  async resetMode() {
    set({ mode: 'unset' });
    log.info('Modo de operação resetado');
    await guarded(log.error, 'Falha ao limpar modo persistido', () => device.storage.remove(KEY));
  },
}));

export const selectMode = (state: LocalModeStore) => state.mode;
export const selectIsHydrated = (state: LocalModeStore) => state.hydrated;
export const selectSetMode = (state: LocalModeStore) => state.setMode;
export const selectResetMode = (state: LocalModeStore) => state.resetMode;
export const selectHydrate = (state: LocalModeStore) => state.hydrate;
export const selectIsLocalMode = (state: LocalModeStore) => state.mode === 'local';
export const selectNeedsModeChoice = (state: LocalModeStore) => state.hydrated && state.mode === 'unset';

export const getAppMode = (): AppMode => useLocalModeStore.getState().mode;
export const isLocalMode = (): boolean => getAppMode() === 'local';

/** A stored choice stands. A screen without one that has been paired belongs to an account. */
export function resolveModeOnHydrate(candidate: AppMode, stored: string | null): AppMode {
  if (stored === candidate) return candidate;
  return wasPaired('Falha ao ler histórico na hidratação — mantendo unset') ? 'account' : 'unset';
}

/** Whether this screen may talk to the server. */
export function shouldConnectToBackend(): boolean {
  const { mode, hydrated } = useLocalModeStore.getState();
  if (!hydrated) return false;
  if (mode !== 'unset') return mode === 'account';
  return wasPaired('Falha ao ler histórico de pareamento — assumindo TV nova');
}

function wasPaired(failureText: string): boolean {
  return guardedSync(log.warn, failureText, () => hasPairingHistory(pairingHistory())) ?? false;
}
