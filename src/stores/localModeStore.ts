import { create } from 'zustand';

import { guardedSync } from '../lib/guarded';
import { getLogger } from '../services/logging/getLogger';
import { StoredFact, textUnder } from '../services/persistence/StoredFact';
import { ACCOUNT_KEYS, DEVICE_KEYS } from '../services/persistence/storedKeys';
import { hasPairingHistory, type PairingHistorySnapshot } from './pairingHistory';

const log = getLogger('local-mode-store');

const storedText = (key: string) =>
  new StoredFact<string>(textUnder(key), {
    parse: (text) => text,
    format: (text) => text,
    onUnread: (context) => log.error('Falha ao carregar modo — assumindo primeira execução', context),
    onUnwritten: (context) =>
      log.error(
        getAppMode() === 'unset'
          ? 'Falha ao limpar modo persistido'
          : 'Falha ao persistir modo (sessão atual não afetada)',
        context,
      ),
  });
const storedMode = storedText(DEVICE_KEYS.APP_MODE);
const storedBefore = storedText(ACCOUNT_KEYS.APP_MODE_BEFORE);

const APP_MODES = ['unset', 'local', 'account'] as const;

/** Whether the screen plays what a phone sends it or what its account does; "unset" until somebody has chosen. */
export type AppMode = (typeof APP_MODES)[number];

export interface LocalModeStore {
  mode: AppMode;
  /** True once the stored mode is known. */
  hydrated: boolean;
  /** What the screen goes back to when nobody answers its question for the mode. */
  modeBefore: AppMode | null;
  hydrate(): Promise<void>;
  setMode(mode: AppMode): Promise<void>;
  resetMode(): Promise<void>;
  /** Nobody has chosen, and the screen has never been on. */
  openChoice(): Promise<void>;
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
  modeBefore: null,

  async hydrate() {
    if (get().hydrated) return;
    const [stored, before] = await Promise.all([storedMode.readNow(), storedBefore.readNow()]);
    // Somebody has chosen meanwhile.
    if (get().hydrated) return;
    if (stored !== undefined && before !== undefined) {
      const { mode, ...context } = resolveStored([stored, before]);
      set({ mode, hydrated: true, modeBefore: asMode(before) });
      log.info('Modo de operação carregado', { mode, ...context });
    } else {
      // A screen that waits for an answer at its remote control would stay dark. One with a code can be helped from afar.
      set({ mode: 'account', hydrated: true });
      void hydrateLater();
    }
  },

  async setMode(mode) {
    set({ mode, hydrated: true });
    log.info('Modo de operação definido', { mode });
    await storedMode.set(mode);
  },

  async resetMode() {
    const { mode } = get();
    if (mode !== 'unset') set({ mode: 'unset', modeBefore: mode });
    log.info('Modo de operação resetado');
    // In this order: a power cut in between must not lose both.
    if (mode !== 'unset') await storedBefore.set(mode);
    await storedMode.set(null);
  },

  async openChoice() {
    set({ modeBefore: 'account' });
    await storedBefore.set('account');
  },
}));

/** The shop's own pictures come back by themselves when the storage does. */
async function hydrateLater(): Promise<void> {
  const assumed = useLocalModeStore.getState();
  const stored = await Promise.all([storedMode.read(), storedBefore.read()]);
  const isStillAssumed = useLocalModeStore.getState() === assumed;
  if (isStillAssumed && resolveStored(stored).mode === 'local') useLocalModeStore.setState({ mode: 'local' });
}

function resolveStored([stored, before]: [stored: string | null, before: string | null]) {
  const candidate = asMode(stored) ?? 'unset';
  const resolved = resolveModeOnHydrate(candidate, stored);
  // Restarted while it asked, the screen goes on as before.
  const mode = resolved === 'unset' ? (asMode(before) ?? 'unset') : resolved;
  return { mode, hadStored: stored !== null, promovido: mode !== candidate };
}

const asMode = (text: string | null | undefined): AppMode | null =>
  APP_MODES.find((mode) => mode === text) ?? null;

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
