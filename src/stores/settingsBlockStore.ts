import * as v from 'valibot';
import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { errorText } from '../lib/errorText';
import { guarded } from '../lib/guarded';
import { isRecord } from '../lib/records';
import { device, type TVKeyEventModule } from '../platform';
import { getLogger } from '../services/logging/getLogger';
import { safeJsonParse } from '../services/persistence/safeJsonParse';
import { DEVICE_KEYS } from '../services/persistence/storedKeys';
import { keyService } from '../services/remoteControl/tvKeyEvents';

const log = getLogger('settings-block-store');

const STORAGE_KEY = DEVICE_KEYS.SETTINGS_BLOCK;

const SettingsBlockRecord = v.object({
  isBlockingEnabled: v.optional(v.boolean(), false),
  isSystemSettingsBlocked: v.optional(v.boolean(), false),
  blockedKeys: v.optional(v.array(v.string()), []),
});
type SettingsBlockRecord = v.InferOutput<typeof SettingsBlockRecord>;

interface SettingsBlockState extends SettingsBlockRecord {
  isLoading: boolean;
  error: string | null;
}

/** Each that changes something tells whether it did; none rejects. */
interface SettingsBlockActions {
  /** Blocks what was blocked before the start, and on a new screen the television's own settings. */
  initialize(): Promise<void>;
  enableBlocking(): Promise<boolean>;
  disableBlocking(): Promise<boolean>;
  blockSystemSettings(): Promise<boolean>;
  unblockSystemSettings(): Promise<boolean>;
  blockKey(key: string): Promise<boolean>;
  unblockKey(key: string): Promise<boolean>;
  clearBlockedKeys(): Promise<boolean>;
  reset(): Promise<void>;
}

export type SettingsBlockStore = SettingsBlockState & SettingsBlockActions;

/** Nobody who passes by may take the player off the screen. */
const SECURE: SettingsBlockState = {
  isBlockingEnabled: true,
  isSystemSettingsBlocked: true,
  blockedKeys: [],
  isLoading: false,
  error: null,
};

/** Which of the remote control's keys the television doesn't get. */
export const useSettingsBlockStore = create<SettingsBlockStore>()(
  subscribeWithSelector((set, get) => {
    /** Carries out one change in the service, and keeps it. */
    async function change(
      action: string,
      call: (service: TVKeyEventModule) => Promise<void>,
      apply: (state: SettingsBlockRecord) => Partial<SettingsBlockRecord>,
      [doneText, failureText]: readonly [string, string],
      details?: object,
    ): Promise<boolean> {
      const service = keyService();
      if (!service) {
        const reason = 'Build without the native module';
        log.debug(`${action} skipped - TVKeyEventModule not available`, { reason });
        return false;
      }
      try {
        await call(service);
      } catch (error) {
        log.error(failureText, { ...details, error: errorText(error) });
        set({ error: errorText(error) });
        return false;
      }
      set(apply(get()));
      await save(get());
      log.info(doneText, details);
      return true;
    }

    return {
      ...SECURE,

      async initialize() {
        const service = keyService();
        set({ isLoading: true, error: null });
        log.info('Initializing settings block store', { hasService: service !== null, platform: 'android' });
        try {
          if (service) await block(service);
          else log.warn('TVKeyEventModule not available - store initialized but inactive');
        } catch (error) {
          log.error('Failed to initialize store', { error: errorText(error) });
          set({ error: errorText(error) });
        } finally {
          set({ isLoading: false });
        }
      },

      enableBlocking: () =>
        change(
          'enableBlocking',
          (service) => service.enableBlocking(),
          () => ({ isBlockingEnabled: true }),
          ['Blocking enabled', 'Failed to enable blocking'],
        ),

      disableBlocking: () =>
        change(
          'disableBlocking',
          (service) => service.disableBlocking(),
          () => ({ isBlockingEnabled: false }),
          ['Blocking disabled', 'Failed to disable blocking'],
        ),

      blockSystemSettings: () =>
        change(
          'blockSystemSettings',
          (service) => service.blockSystemSettings(),
          () => ({ isSystemSettingsBlocked: true, isBlockingEnabled: true }),
          ['System settings blocked', 'Failed to block system settings'],
        ),

      unblockSystemSettings: () =>
        change(
          'unblockSystemSettings',
          (service) => service.unblockSystemSettings(),
          () => ({ isSystemSettingsBlocked: false }),
          ['System settings unblocked', 'Failed to unblock system settings'],
        ),

      blockKey: (key) =>
        change(
          'blockKey',
          (service) => service.blockKey(key),
          ({ blockedKeys }) => ({
            blockedKeys: [...new Set([...blockedKeys, key])],
            isBlockingEnabled: true,
          }),
          ['Key blocked', 'Failed to block key'],
          { key },
        ),

      unblockKey: (key) =>
        change(
          'unblockKey',
          (service) => service.unblockKey(key),
          ({ blockedKeys }) => ({ blockedKeys: blockedKeys.filter((each) => each !== key) }),
          ['Key unblocked', 'Failed to unblock key'],
          { key },
        ),

      clearBlockedKeys: () =>
        change(
          'clearBlockedKeys',
          (service) => service.clearBlockedKeys(),
          () => ({ blockedKeys: [], isSystemSettingsBlocked: false }),
          ['All blocked keys cleared', 'Failed to clear blocked keys'],
        ),

      async reset() {
        const service = keyService();
        try {
          await service?.clearBlockedKeys();
          await service?.blockSystemSettings();
          await device.storage.remove(STORAGE_KEY);
          set(SECURE);
          await save(get());
          log.info('Store reset to initial (secure) state');
        } catch (error) {
          log.error('Failed to reset store', { error: errorText(error) });
          set({ error: errorText(error) });
        }
      },
    };

    async function block(service: TVKeyEventModule): Promise<void> {
      const saved = await read();
      if (!saved) {
        await service.blockSystemSettings();
        set({ isBlockingEnabled: true, isSystemSettingsBlocked: true });
        await save(get());
        log.info('Store initialized with secure kiosk defaults: settings, TV input and guide keys blocked', {
          reason: 'first-boot lockdown',
        });
        return;
      }
      set(saved);
      if (saved.isBlockingEnabled) await service.enableBlocking();
      if (saved.isSystemSettingsBlocked) await service.blockSystemSettings();
      for (const key of saved.blockedKeys) await service.blockKey(key);
      log.info('Store initialized with saved state', saved);
    }
  }),
);

/** Null on the first start, and when what is stored makes no sense: a fault of the disk must open no keys. */
async function read(): Promise<SettingsBlockRecord | null> {
  const text = await guarded(log.error, 'Failed to load state from storage', () =>
    device.storage.get(STORAGE_KEY),
  );
  if (!text) return null;
  const stored = safeJsonParse(text, {});
  if (!isRecord(stored) || Object.keys(stored).length === 0) {
    log.warn('State in storage parsed to empty object — treating as first boot', { length: text.length });
    return null;
  }
  return safeJsonParse(text, null, SettingsBlockRecord);
}

async function save({ isBlockingEnabled, isSystemSettingsBlocked, blockedKeys }: SettingsBlockRecord) {
  if (!keyService()) {
    log.debug('Skipping storage save - module not available');
    return;
  }
  await guarded(log.error, 'Failed to save state to storage', async () => {
    const record: SettingsBlockRecord = { isBlockingEnabled, isSystemSettingsBlocked, blockedKeys };
    await device.storage.set(STORAGE_KEY, JSON.stringify(record));
    log.debug('State saved to storage');
  });
}

export const selectIsBlockingEnabled = (state: SettingsBlockStore) => state.isBlockingEnabled;
export const selectIsSystemSettingsBlocked = (state: SettingsBlockStore) => state.isSystemSettingsBlocked;
export const selectBlockedKeys = (state: SettingsBlockStore) => state.blockedKeys;
export const selectIsLoading = (state: SettingsBlockStore) => state.isLoading;
export const selectError = (state: SettingsBlockStore) => state.error;
export const selectSettingsBlockInitialize = (state: SettingsBlockStore) => state.initialize;
export const selectBlockSystemSettings = (state: SettingsBlockStore) => state.blockSystemSettings;
export const selectUnblockSystemSettings = (state: SettingsBlockStore) => state.unblockSystemSettings;
export const selectEnableBlocking = (state: SettingsBlockStore) => state.enableBlocking;
export const selectDisableBlocking = (state: SettingsBlockStore) => state.disableBlocking;
