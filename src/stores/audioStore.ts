import * as v from 'valibot';
import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { errorText } from '../lib/errorText';
import { asRecord } from '../lib/records';
import { typedGlobalThis } from '../lib/typedGlobal';
import { device } from '../platform';
import { getLogger } from '../services/logging/getLogger';
import { safeJsonParse } from '../services/persistence/safeJsonParse';
import { soundMix } from '../services/sound/SoundMix';

const log = getLogger('audio-store');

const STORAGE_KEY = '@quenvaris_audio_settings';

const settingsSchema = v.object({
  muted: v.optional(v.boolean(), false),
  volume: v.optional(v.number(), 0.8),
  lastUpdated: v.optional(v.nullable(v.string()), null),
});

/** What outlives a restart. */
export type AudioSettings = v.InferOutput<typeof settingsSchema>;

const DEFAULTS: AudioSettings = { muted: false, volume: 0.8, lastUpdated: null };

interface AudioState {
  globalMuted: boolean;
  /** 0 to 1. */
  globalVolume: number;
  isLoading: boolean;
  error: string | null;
  /** ISO 8601. */
  lastUpdated: string | null;
  /** By how much the radio lowers the sound of videos while it plays: 1 is not at all. */
  radioDuckFactor: number;
}

interface AudioActions {
  setGlobalMuted(muted: boolean): void;
  /** Silence mutes, and any other volume unmutes. */
  setGlobalVolume(volume: number): void;
  toggleMute(): void;
  setRadioDuckFactor(factor: number): void;
  updateAudioSettings(settings: Partial<AudioSettings>): void;
  loadAudioSettings(): Promise<void>;
  saveAudioSettings(): Promise<void>;
  handleAudioControlMessage(message: unknown): void;
  clearError(): void;
  setLoading(isLoading: boolean): void;
  /** What is stored stays, and comes back with the next load. */
  reset(): void;
}

export type AudioStore = AudioState & AudioActions;

const initialState: AudioState = {
  globalMuted: false,
  globalVolume: DEFAULTS.volume,
  isLoading: false,
  error: null,
  lastUpdated: null,
  radioDuckFactor: 1,
};

/** The sound of the playlist's videos, as the dashboard and the radio set it. `SoundMix` makes it heard. */
export const useAudioStore = create<AudioStore>()(
  subscribeWithSelector((set, get) => ({
    ...initialState,

    setGlobalMuted(muted) {
      if (muted === get().globalMuted) return;
      set({ globalMuted: muted, lastUpdated: new Date().toISOString(), error: null });
      void get().saveAudioSettings();
      log.info('Audio mute state changed', { muted });
    },

    setGlobalVolume(volume) {
      const globalVolume = toGain(volume);
      if (globalVolume === get().globalVolume) return;
      set({
        globalVolume,
        globalMuted: globalVolume === 0,
        lastUpdated: new Date().toISOString(),
        error: null,
      });
      void get().saveAudioSettings();
      log.info('Audio volume changed', { volume: globalVolume });
    },

    toggleMute: () => get().setGlobalMuted(!get().globalMuted),

    setRadioDuckFactor(factor) {
      const radioDuckFactor = toGain(factor);
      if (radioDuckFactor !== get().radioDuckFactor) set({ radioDuckFactor });
    },

    updateAudioSettings({ muted, volume, lastUpdated }) {
      set({
        ...(muted !== undefined && { globalMuted: muted }),
        ...(volume !== undefined && { globalVolume: volume }),
        ...(lastUpdated !== undefined && { lastUpdated }),
        error: null,
      });
      void get().saveAudioSettings();
    },

    async loadAudioSettings() {
      set({ isLoading: true, error: null });
      try {
        const text = await device.storage.get(STORAGE_KEY);
        const settings = text === null ? DEFAULTS : safeJsonParse(text, DEFAULTS, settingsSchema);
        const { muted, volume, lastUpdated } = settings;
        set({ globalMuted: muted, globalVolume: volume, lastUpdated, isLoading: false });
        if (text === null) await get().saveAudioSettings();
        log.info(
          text === null ? 'Audio settings initialized with defaults' : 'Audio settings loaded from storage',
          settings,
        );
      } catch (error) {
        log.error('Failed to load audio settings', { error: errorText(error) });
        set({ error: 'Erro ao carregar configurações de áudio', isLoading: false });
      }
    },

    async saveAudioSettings() {
      const { globalMuted: muted, globalVolume: volume, lastUpdated } = get();
      const settings: AudioSettings = { muted, volume, lastUpdated };
      try {
        await device.storage.set(STORAGE_KEY, JSON.stringify(settings));
        log.debug('Audio settings saved to storage');
      } catch (error) {
        log.error('Failed to save audio settings', { error: errorText(error) });
        set({ error: 'Erro ao salvar configurações de áudio' });
      }
    },

    handleAudioControlMessage(message) {
      const outer = asRecord(message);
      const inner = asRecord(outer['data']);
      const action = outer['action'] ?? inner['action'];
      const name = typeof action === 'string' ? action.toLowerCase() : '';
      const rawVolume = outer['volume'] ?? inner['volume'];
      const volume = readVolume(rawVolume);
      log.info('Received audio control message', { action: name, volume: volume ?? rawVolume });
      switch (name) {
        case 'mute':
          return get().setGlobalMuted(true);
        case 'unmute':
          return get().setGlobalMuted(false);
        case 'set_volume':
          if (volume === null) log.warn('set_volume without valid volume', { rawVolume });
          else get().setGlobalVolume(volume);
          return;
        default:
          log.warn('Unknown audio control action', { action });
      }
    },

    clearError: () => set({ error: null }),
    setLoading: (isLoading) => set({ isLoading }),

    reset() {
      log.info('Resetting audio store state');
      set(initialState);
    },
  })),
);

/** The next owner hears the next owner's volume. */
export async function forgetAudioSettings(): Promise<void> {
  useAudioStore.getState().reset();
  await device.storage.remove(STORAGE_KEY);
}

export const selectGlobalMuted = (state: AudioStore) => state.globalMuted;
export const selectGlobalVolume = (state: AudioStore) => state.globalVolume;
export const selectAudioIsLoading = (state: AudioStore) => state.isLoading;
export const selectAudioError = (state: AudioStore) => state.error;
export const selectAudioLastUpdated = (state: AudioStore) => state.lastUpdated;
export const selectSetGlobalMuted = (state: AudioStore) => state.setGlobalMuted;
export const selectSetGlobalVolume = (state: AudioStore) => state.setGlobalVolume;
export const selectToggleMute = (state: AudioStore) => state.toggleMute;
export const selectHandleAudioControlMessage = (state: AudioStore) => state.handleAudioControlMessage;

const toGain = (value: number) => Math.min(Math.max(value, 0), 1);

function readVolume(raw: unknown): number | null {
  const volume = typeof raw === 'string' ? Number.parseFloat(raw) : raw;
  return typeof volume === 'number' && !Number.isNaN(volume) ? toGain(volume) : null;
}

const tellSoundMix = ({
  globalMuted: muted,
  globalVolume: volume,
  radioDuckFactor: duckFactor,
}: AudioState) => soundMix.set({ muted, volume, duckFactor });
tellSoundMix(useAudioStore.getState());
useAudioStore.subscribe(tellSoundMix);

// A reload of the logic may leave the listener of the run before.
typedGlobalThis.__audioStoreUnsubscribe?.();
typedGlobalThis.__audioStoreUnsubscribe = useAudioStore.subscribe(selectAudioError, (error) => {
  if (error !== null) log.error('Audio store error', { error });
});

log.info('Initializing audio store');
void useAudioStore
  .getState()
  .loadAudioSettings()
  .then(() => log.info('Audio store initialized successfully'));
