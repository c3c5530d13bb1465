/** How the picture is turned. The dashboard's word is kept for good; until it comes, nothing turns. */
import * as v from 'valibot';
import { create } from 'zustand';

import { EVENT } from '../constants/events';
import { device, type WindowSize } from '../platform';
import { getLogger } from '../services/logging/getLogger';
import { pause } from '../services/pause';
import { safeJsonParse } from '../services/persistence/safeJsonParse';
import { StoredFact, type StoredText, textUnder } from '../services/persistence/StoredFact';
import { TextFile } from '../services/persistence/TextFile';
import { DEVICE_KEYS } from '../services/persistence/storedKeys';
import { screen } from '../services/screen';

const log = getLogger('orientation-store');

/** One turn at a time: a weak television needs a moment to draw everything anew. */
const CHANGE_MS = 500;

const SUPPORTED = ['portrait', 'landscape', 'portrait_inverted', 'landscape_inverted'] as const;

/** By how far the picture is turned: not at all, and then by a quarter more each. */
export type ScreenOrientation = (typeof SUPPORTED)[number];

const OrientationPreferences = v.object({
  orientation: v.picklist(SUPPORTED),
  isLocked: v.boolean(),
  savedAt: v.optional(v.string()),
});
type OrientationPreferences = v.InferOutput<typeof OrientationPreferences>;

const preferencesIn = (place: StoredText, copy?: StoredFact<OrientationPreferences>) =>
  new StoredFact<OrientationPreferences>(place, {
    parse: (text) => safeJsonParse(text, null, OrientationPreferences),
    onUnread: (context) => log.error('Erro ao carregar orientação do storage', context),
    onUnwritten: (context) => log.error('Erro ao salvar orientação no storage', context),
    ...(copy && { copy }),
  });
const preferences = preferencesIn(
  textUnder(DEVICE_KEYS.ORIENTATION),
  preferencesIn(new TextFile('quenvaris-orientation.json')),
);

/** As the server reads it. */
export interface OrientationInfo {
  current_orientation: ScreenOrientation;
  supported_orientations: readonly ScreenOrientation[];
  dimensions: WindowSize;
  is_changing: boolean;
  is_locked: boolean;
}

export type OrientationChangeResult =
  { success: true; orientation: ScreenOrientation } | { success: false; error: string };

interface OrientationState {
  /** Follows the shape of the window until somebody asks for one. */
  currentOrientation: ScreenOrientation;
  /** Somebody has asked for it: it says how the screen hangs. */
  isLocked: boolean;
  phase: 'new' | 'loading' | 'ready' | 'changing';
  dimensions: WindowSize;
  /** What the server heard last, on this connection. */
  lastSentOrientationKey: string | null;
}

interface OrientationActions {
  /** Brings back what the dashboard asked for in an earlier run. Never rejects. */
  initializeOrientation(): Promise<void>;
  setDimensions(dimensions: WindowSize): void;
  changeOrientation(target: ScreenOrientation): Promise<OrientationChangeResult>;
  /** Does what the dashboard asks for, and answers. */
  handleWebSocketOrientationRequest(orientation: unknown): Promise<void>;
  getOrientationInfo(): OrientationInfo;
  /** Says nothing twice, unless it is forced. */
  sendOrientationStatus(force?: boolean): void;
  /** What is stored stays, and comes back with the next initialisation. */
  reset(): void;
}

export type OrientationStore = OrientationState & OrientationActions;

export const useOrientationStore = create<OrientationStore>()((set, get) => ({
  ...unlocked(),

  async initializeOrientation() {
    if (get().phase !== 'new') {
      log.debug('Inicialização já realizada ou em progresso, pulando...');
      return;
    }
    set({ phase: 'loading' });
    const take = (stored: OrientationPreferences | null) => {
      if (stored?.isLocked) set({ currentOrientation: stored.orientation, isLocked: true });
      // A connection may have been quicker than the disk.
      get().sendOrientationStatus();
    };
    const stored = await preferences.readNow();
    set({ phase: 'ready' });
    // The picture must not lie on its side for a busy disk.
    if (stored === undefined) void preferences.read().then(take);
    else take(stored);
  },

  setDimensions(dimensions) {
    set({ dimensions, ...(!get().isLocked && { currentOrientation: shapeOf(dimensions) }) });
  },

  async changeOrientation(target) {
    const { phase, currentOrientation, isLocked, sendOrientationStatus } = get();
    if (screen.isShuttingDown) return { success: false, error: 'App shutting down for OTA reload' };
    if (phase === 'changing') {
      return { success: false, error: 'Orientation change already in progress' };
    }
    if (target === currentOrientation && isLocked) {
      sendOrientationStatus(true);
      return { success: true, orientation: target };
    }
    set({ phase: 'changing' });
    await pause(CHANGE_MS);
    set({ phase: 'ready', currentOrientation: target, isLocked: true });
    log.info('Orientação aplicada com sucesso (visual apenas)', { orientation: target });
    void preferences.set({ orientation: target, isLocked: true, savedAt: new Date().toISOString() });
    sendOrientationStatus();
    return { success: true, orientation: target };
  },

  async handleWebSocketOrientationRequest(orientation) {
    if (screen.isShuttingDown) return;
    const target = SUPPORTED.find((supported) => supported === orientation);
    const result: OrientationChangeResult = target
      ? await get().changeOrientation(target)
      : {
          success: false,
          error: `Invalid orientation: ${String(orientation)}. Valid options: ${SUPPORTED.join(', ')}`,
        };
    const info = get().getOrientationInfo();
    const isSent = screen.send(EVENT.ORIENTATION_CHANGE_RESPONSE, {
      success: result.success,
      orientation: info.current_orientation,
      error: result.success ? null : result.error,
      current_info: info,
      source: 'websocket_request',
      locked_orientation: info.is_locked,
    });
    if (!isSent) log.warn('Erro ao enviar ORIENTATION_CHANGE_RESPONSE');
  },

  getOrientationInfo() {
    const { currentOrientation, phase, isLocked } = get();
    // Televisions tell more of their window than the server asks for.
    const { width, height } = get().dimensions;
    return {
      current_orientation: currentOrientation,
      supported_orientations: SUPPORTED,
      dimensions: { width, height },
      is_changing: phase === 'changing',
      is_locked: isLocked,
    };
  },

  sendOrientationStatus(force = false) {
    if (screen.isShuttingDown) return;
    if (!screen.canReport) {
      log.debug('Não é possível enviar status - WebSocket não conectado/autenticado');
      return;
    }
    const { currentOrientation, isLocked, lastSentOrientationKey, getOrientationInfo } = get();
    const key = `${currentOrientation}_${isLocked}`;
    if (!force && key === lastSentOrientationKey) return;
    const status = { ...getOrientationInfo(), websocket_control_enabled: true };
    if (!screen.send(EVENT.ORIENTATION_STATUS, status)) return;
    set({ lastSentOrientationKey: key });
    log.debug(force ? 'Status inicial enviado' : 'Status atualizado enviado', { key });
  },

  reset: () => set(unlocked()),
}));

device.display.subscribe((size) => useOrientationStore.getState().setDimensions(size));

export const selectCurrentOrientation = (state: OrientationStore) => state.currentOrientation;

/**
 * How somebody has asked for the picture to be turned, null while nobody has. The shape of the window says nothing of how
 * the screen hangs.
 */
export const selectWantedOrientation = (state: OrientationStore) =>
  state.isLocked ? state.currentOrientation : null;

function unlocked(): OrientationState {
  const dimensions = device.display.size();
  return {
    currentOrientation: shapeOf(dimensions),
    isLocked: false,
    phase: 'new',
    dimensions,
    lastSentOrientationKey: null,
  };
}

function shapeOf({ width, height }: WindowSize): ScreenOrientation {
  return width > height ? 'landscape' : 'portrait';
}
