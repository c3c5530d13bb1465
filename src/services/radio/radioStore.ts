import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { getLogger } from '../logging/getLogger';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { TextFile } from '../persistence/TextFile';
import type { RadioConfig, RadioIndexEntry, RadioSnapshot } from './programme';
import { copiedSnapshot, NO_PROGRAMME } from './StoredSnapshot';

const log = getLogger('radio-store');

/** Each change is in force at once, and outlives a restart as soon as the disk takes it. */
export interface RadioStore extends RadioSnapshot {
  /** Tells whether the disk has taken it at once. */
  applySnapshot(snapshot: RadioSnapshot): Promise<boolean>;
  /** How loud and when its songs play. It can't switch them on: whoever does that means those that are on their way. */
  applyConfig(config: RadioConfig): void;
  setEntryReady(id: string, entry: RadioIndexEntry): void;
  setEntryMissing(id: string, facts: Partial<Pick<RadioIndexEntry, 'path' | 'wasRefused'>>): void;
  /** Completes when the disk has told what the run before has left, however long that takes. Never rejects. */
  load(): Promise<void>;
  /** Tells whether the disk has taken it. */
  persist(): Promise<boolean>;
  reset(): Promise<void>;
}

/** The programme that the radio plays. */
export const createRadioStore = (
  stored = copiedSnapshot(ACCOUNT_KEYS.RADIO_STATE, new TextFile('quenvaris-radio.json')),
) =>
  create<RadioStore>()(
    subscribeWithSelector((set, get) => {
      /** Also of a programme that the disk hasn't told yet. */
      const change = (make: (snapshot: RadioSnapshot) => RadioSnapshot) => {
        set(make(get()));
        void stored.change((snapshot) => make(snapshot ?? NO_PROGRAMME));
      };
      return {
        ...NO_PROGRAMME,

        applySnapshot({ version, config, audios, index }) {
          set({ version, config, audios, index });
          return get().persist();
        },

        applyConfig: (config) =>
          change((snapshot) => {
            const enabled = config.enabled && snapshot.config?.enabled === true;
            return { ...snapshot, config: { ...config, enabled } };
          }),

        setEntryReady: (id, entry) =>
          change(({ index, ...programme }) => ({
            ...programme,
            index: { ...index, [id]: { ...index[id], ...entry } },
          })),

        setEntryMissing(id, facts) {
          if (!get().index[id]) return;
          change(({ index, ...programme }) => {
            const entry = index[id];
            const missing = entry && { [id]: { ...entry, ...facts, state: 'missing' as const } };
            return { ...programme, index: { ...index, ...missing } };
          });
        },

        async load() {
          const snapshot = await stored.read();
          if (!snapshot) return;
          set(snapshot);
          log.info('radio state carregado', { version: snapshot.version });
        },

        persist() {
          const { version, config, audios, index } = get();
          // A removed screen keeps not even an empty one.
          return stored.set(config && { version, config, audios, index });
        },

        async reset() {
          set(NO_PROGRAMME);
          await stored.set(null);
        },
      };
    }),
  );

export type RadioStoreApi = ReturnType<typeof createRadioStore>;

export const useRadioStore = createRadioStore();
