import * as v from 'valibot';
import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { asRecord } from '../lib/records';
import { typedGlobalThis } from '../lib/typedGlobal';
import { getLogger } from '../services/logging/getLogger';
import { safeJsonParse } from '../services/persistence/safeJsonParse';
import { StoredFact, type StoredText, textUnder } from '../services/persistence/StoredFact';
import { TextFile } from '../services/persistence/TextFile';
import { ACCOUNT_KEYS } from '../services/persistence/storedKeys';
import { soundMix } from '../services/sound/SoundMix';

const log = getLogger('audio-store');

const settingsSchema = v.object({
  muted: v.optional(v.boolean(), false),
  volume: v.optional(v.number(), 0.8),
  lastUpdated: v.optional(v.nullable(v.string()), null),
});

/** What outlives a restart. */
export type AudioSettings = v.InferOutput<typeof settingsSchema>;

const DEFAULTS: AudioSettings = { muted: false, volume: 0.8, lastUpdated: null };

const settingsIn = (place: StoredText, copy?: StoredFact<AudioSettings>) =>
  new StoredFact<AudioSettings>(place, {
    parse: (text) => safeJsonParse(text, null, settingsSchema),
    onUnread(context) {
      log.error('Failed to load audio settings', context);
      useAudioStore.setState({ error: 'Erro ao carregar configurações de áudio' });
    },
    onUnwritten(context) {
      log.error('Failed to save audio settings', context);
      useAudioStore.setState({ error: 'Erro ao salvar configurações de áudio' });
    },
    ...(copy && { copy }),
  });
const stored = settingsIn(
  textUnder(ACCOUNT_KEYS.AUDIO_SETTINGS),
  settingsIn(new TextFile('quenvaris-audio.json')),
);

interface AudioState {
  globalMuted: boolean;
  /** 0 to 1. */
  globalVolume: number;
  /** Until the disk has told what holds. */
  isLoading: boolean;
  error: string | null;
  /** ISO 8601. */
  lastUpdated: string | null;
}

interface AudioActions {
  setGlobalMuted(muted: boolean): void;
  /** Silence mutes, and any other volume unmutes. */
  setGlobalVolume(volume: number): void;
  toggleMute(): void;
  setRadioDuckFactor(factor: number): void;
  updateAudioSettings(settings: Partial<AudioSettings>): void;
  /** Completes when the disk answers, however long that takes. Never rejects. */
  loadAudioSettings(): Promise<void>;
  /** Those given, or else all that hold now. Never rejects. */
  saveAudioSettings(settings?: Partial<AudioSettings>): Promise<void>;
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
};

/** The sound of the account's films, as the dashboard sets it. `SoundMix` makes it heard. */
export const useAudioStore = create<AudioStore>()(
  subscribeWithSelector((set, get) => ({
    ...initialState,

    setGlobalMuted(muted) {
      const { globalMuted, isLoading, updateAudioSettings } = get();
      // The disk may be about to tell something else.
      if (muted === globalMuted && !isLoading) return;
      updateAudioSettings({ muted, lastUpdated: new Date().toISOString() });
      log.info('Audio mute state changed', { muted });
    },

    setGlobalVolume(volume) {
      const { globalVolume, isLoading, updateAudioSettings } = get();
      const gain = toGain(volume);
      if (gain === globalVolume && !isLoading) return;
      updateAudioSettings({ volume: gain, muted: gain === 0, lastUpdated: new Date().toISOString() });
      log.info('Audio volume changed', { volume: gain });
    },

    toggleMute: () => get().setGlobalMuted(!get().globalMuted),

    setRadioDuckFactor: (factor) => soundMix.setRadioDuckFactor(toGain(factor)),

    updateAudioSettings(settings) {
      const { muted, volume, lastUpdated } = settings;
      set({
        ...(muted !== undefined && { globalMuted: muted }),
        ...(volume !== undefined && { globalVolume: volume }),
        ...(lastUpdated !== undefined && { lastUpdated }),
        error: null,
      });
      void get().saveAudioSettings(settings);
    },

    async loadAudioSettings() {
      set({ isLoading: true, error: null });
      const settings = await stored.read();
      const { muted, volume, lastUpdated } = settings ?? DEFAULTS;
      set({ globalMuted: muted, globalVolume: volume, lastUpdated, isLoading: false, error: null });
      if (settings === null) await get().saveAudioSettings();
      log.info(
        settings === null ? 'Audio settings initialized with defaults' : 'Audio settings loaded from storage',
        settings ?? DEFAULTS,
      );
    },

    async saveAudioSettings(settings) {
      const { globalMuted: muted, globalVolume: volume, lastUpdated } = get();
      const changed = settings ?? { muted, volume, lastUpdated };
      const isStored = await stored.change((before) => ({ ...DEFAULTS, ...before, ...changed }));
      if (isStored) log.debug('Audio settings saved to storage');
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
  await stored.set(null);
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

const tellSoundMix = ({ globalMuted: muted, globalVolume: volume }: AudioState) =>
  soundMix.set({ muted, volume });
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
