import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { errorText } from '../../lib/errorText';
import { getLogger } from '../logging/getLogger';
import type { RadioConfig, RadioIndexEntry, RadioSnapshot } from './programme';
import { NO_PROGRAMME, StoredSnapshot } from './StoredSnapshot';

const log = getLogger('radio-store');

export interface RadioStore extends RadioSnapshot {
  /** Like the others, it is in force at once; the promise tells whether it will outlive a restart, too. */
  applySnapshot(snapshot: RadioSnapshot): Promise<boolean>;
  /** How loud and when it plays, whatever the songs. */
  applyConfig(config: RadioConfig): void;
  setEntryReady(id: string, entry: RadioIndexEntry): void;
  setEntryMissing(id: string, facts?: Pick<RadioIndexEntry, 'wasRefused'>): void;
  /** False when the disk doesn't answer. Never rejects. */
  load(): Promise<boolean>;
  /** False when the disk refuses. Never rejects. */
  persist(): Promise<boolean>;
  reset(): Promise<void>;
}

/** The programme that the radio plays. Screens find their selectors in `stores/radioStore`. */
export const createRadioStore = (stored = new StoredSnapshot('@quenvaris_radio_state')) =>
  create<RadioStore>()(
    subscribeWithSelector((set, get) => ({
      ...NO_PROGRAMME,

      applySnapshot({ version, config, audios, index }) {
        set({ version, config, audios, index });
        return get().persist();
      },

      applyConfig(config) {
        set({ config });
        void get().persist();
      },

      setEntryReady(id, entry) {
        const { index } = get();
        set({ index: { ...index, [id]: { ...index[id], ...entry } } });
        void get().persist();
      },

      setEntryMissing(id, facts) {
        const { index } = get();
        const entry = index[id];
        if (entry) set({ index: { ...index, [id]: { ...entry, ...facts, state: 'missing' } } });
        void get().persist();
      },

      async load() {
        try {
          const snapshot = await stored.read();
          if (snapshot) {
            set(snapshot);
            log.info('radio state carregado', { version: snapshot.version });
          }
          return true;
        } catch (error) {
          log.warn('falha ao carregar radio state', { error: errorText(error) });
          return false;
        }
      },

      async persist() {
        try {
          await stored.write(get());
          return true;
        } catch (error) {
          log.warn('falha ao persistir radio state', { error: errorText(error) });
          return false;
        }
      },

      reset() {
        set(NO_PROGRAMME);
        return stored.remove();
      },
    })),
  );

export type RadioStoreApi = ReturnType<typeof createRadioStore>;

export const useRadioStore = createRadioStore();
