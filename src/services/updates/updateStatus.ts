import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

/** Switches every over-the-air update and the nightly restart off, for a build that must keep the logic it has. */
export const OTA_HARD_DISABLED: boolean = false;

/** What is known of over-the-air updates, for whoever shows it. */
export interface UpdateStatus {
  /** Offered, and not downloaded yet. */
  isUpdateAvailable: boolean;
  /** Downloaded, and waiting for a restart. */
  isUpdatePending: boolean;
  isCheckingForUpdate: boolean;
  isDownloading: boolean;
  isApplying: boolean;
  updateError: string | null;
  currentVersion: string;
  /** The id of the update that is offered or pending. */
  availableVersion: string | null;
  updateMessage: string | null;
  /** 0 or 100: the platform tells nothing in between. */
  downloadProgress: number;
  isEnabled: boolean;
  channel: string | null;
  runtimeVersion: string | null;
  isOnline: boolean;
  isInternetReachable: boolean | null;
  updateCreatedAt: string | null;
  currentUpdateCreatedAt: string | null;
  /** Milliseconds since the epoch; 0 before the first. */
  lastSuccessfulCheckAt: number;
}

const initialStatus: UpdateStatus = {
  isUpdateAvailable: false,
  isUpdatePending: false,
  isCheckingForUpdate: false,
  isDownloading: false,
  isApplying: false,
  updateError: null,
  currentVersion: '1.0.0',
  availableVersion: null,
  updateMessage: null,
  downloadProgress: 0,
  isEnabled: false,
  channel: null,
  runtimeVersion: null,
  isOnline: true,
  isInternetReachable: null,
  updateCreatedAt: null,
  currentUpdateCreatedAt: null,
  lastSuccessfulCheckAt: 0,
};

export const createUpdateStatus = () => create<UpdateStatus>()(subscribeWithSelector(() => initialStatus));

export type UpdateStatusStore = ReturnType<typeof createUpdateStatus>;

export const useUpdateManagerStore = createUpdateStatus();

/** All of it: to be compared field by field, since the whole is new at every change. */
export const selectUpdateStatus = (status: UpdateStatus): UpdateStatus => status;

export const { getState: getUpdateStatus, setState: setUpdateStatus } = useUpdateManagerStore;
