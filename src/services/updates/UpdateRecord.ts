import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { DEVICE_KEYS } from '../persistence/storedKeys';

const log = getLogger('update-manager');

export const STORAGE_KEYS = {
  APPLIED_UPDATES: DEVICE_KEYS.APPLIED_UPDATES,
  PENDING_APPLY_UPDATE_ID: DEVICE_KEYS.PENDING_APPLY_UPDATE_ID,
  LAST_UPDATE_STATUS: DEVICE_KEYS.LAST_UPDATE_STATUS,
  REFUSED_UPDATE_ID: DEVICE_KEYS.REFUSED_UPDATE_ID,
} as const;

const { APPLIED_UPDATES, PENDING_APPLY_UPDATE_ID, LAST_UPDATE_STATUS, REFUSED_UPDATE_ID } = STORAGE_KEYS;
const REMEMBERED = 50;
const Ids = v.array(v.string());

/** What the device remembers of its updates from one start to the next. */
export class UpdateRecord {
  constructor(private readonly storage: KeyValueStore = device.storage) {}

  /** The ids of the updates that have become the running logic here, the newest last. */
  async getAppliedUpdates(): Promise<string[]> {
    const text = await guarded(log.error, 'Failed to get applied updates', () =>
      this.storage.get(APPLIED_UPDATES),
    );
    return text ? safeJsonParse(text, [], Ids) : [];
  }

  async isUpdateAlreadyApplied(id: string): Promise<boolean> {
    return (await this.getAppliedUpdates()).includes(id);
  }

  async saveAppliedUpdate(id: string): Promise<void> {
    await guarded(log.error, 'Failed to save applied update', async () => {
      const ids = [...(await this.appliedUpdatesBut(id)), id].slice(-REMEMBERED);
      await this.storage.set(APPLIED_UPDATES, JSON.stringify(ids));
      log.info('Saved applied update', { id });
    });
  }

  async removeAppliedUpdate(id: string): Promise<void> {
    await guarded(log.error, 'Failed to remove applied update marker', async () => {
      await this.storage.set(APPLIED_UPDATES, JSON.stringify(await this.appliedUpdatesBut(id)));
      log.info('Removed invalid applied update marker', { id });
    });
  }

  /** Rejects when it can't be stored: the next start could not tell what became of the update. */
  async beginApply(id: string | null): Promise<void> {
    const marks = new Map<string, string>([[LAST_UPDATE_STATUS, 'applying']]);
    if (id !== null) marks.set(PENDING_APPLY_UPDATE_ID, id);
    await this.storage.setMany(marks);
  }

  /** The id stays: the next restart, whoever asks for it, may well bring the update. */
  async failApply(): Promise<void> {
    await guarded(log.warn, 'Failed to record the failed apply', () =>
      this.storage.set(LAST_UPDATE_STATUS, 'failed'),
    );
  }

  /** For an update that is given up: the next start must not take it for one that failed. */
  async forgetApply(): Promise<void> {
    await guarded(log.warn, 'Failed to remove pending apply marker', () =>
      this.storage.remove(PENDING_APPLY_UPDATE_ID),
    );
  }

  /** Tells what became of the update that was applied before this start; null when none was. */
  async settleApply(runningId: string | null): Promise<{ id: string; isApplied: boolean } | null> {
    const settled = await guarded(log.error, 'Failed to reconcile pending apply marker', async () => {
      const id = await this.storage.get(PENDING_APPLY_UPDATE_ID);
      if (id === null) return null;
      const isApplied = id === runningId;
      if (isApplied) {
        log.info('Pending apply reconciled as success', { id });
        await this.saveAppliedUpdate(id);
      } else {
        log.warn(
          'Pending apply marker found but current updateId differs – clearing without marking applied',
          { id, runningId },
        );
      }
      await this.storage.remove(PENDING_APPLY_UPDATE_ID);
      if (!isApplied) await this.storage.set(REFUSED_UPDATE_ID, id);
      await this.storage.set(LAST_UPDATE_STATUS, isApplied ? 'applied' : 'not-applied');
      return { id, isApplied };
    });
    return settled ?? null;
  }

  /** The update that was applied and didn't become the running logic: it would fail again, at every restart. */
  async getRefusedUpdate(): Promise<string | null> {
    const id = await guarded(log.warn, 'Failed to read refused update', () =>
      this.storage.get(REFUSED_UPDATE_ID),
    );
    return id ?? null;
  }

  async forgetRefusedUpdate(): Promise<void> {
    await guarded(log.warn, 'Failed to forget refused update', () => this.storage.remove(REFUSED_UPDATE_ID));
  }

  private async appliedUpdatesBut(id: string): Promise<string[]> {
    return (await this.getAppliedUpdates()).filter((each) => each !== id);
  }
}
