import { create } from 'zustand';

import type { InstallCapabilities } from '../../platform';
import type { InstallMethod } from './payload';

/** How far the update of the package is, for whoever shows it. */
export interface NativeUpdateStatus {
  isAvailable: boolean;
  isDownloading: boolean;
  isInstalling: boolean;
  /** 0 to 100. */
  downloadProgress: number;
  /** Until the next offer is taken. */
  error: string | null;
  /** Why the last offer was refused. */
  ineligibleReason: string | null;
  targetVersion: string | null;
  targetVersionCode: number | null;
  method: InstallMethod | null;
  capabilities: InstallCapabilities | null;
}

export const createNativeUpdateStatus = () =>
  create<NativeUpdateStatus>()(() => ({
    isAvailable: false,
    isDownloading: false,
    isInstalling: false,
    downloadProgress: 0,
    error: null,
    ineligibleReason: null,
    targetVersion: null,
    targetVersionCode: null,
    method: null,
    capabilities: null,
  }));

export const useNativeUpdateStore = createNativeUpdateStatus();
