import { create } from 'zustand';

import { getLogger } from '../services/logging/getLogger';

const log = getLogger('orientation-store');

const SUPPORTED = ['portrait', 'landscape', 'portrait_inverted', 'landscape_inverted'] as const;

export type ScreenOrientation = (typeof SUPPORTED)[number];

export interface OrientationStore {
  currentOrientation: ScreenOrientation;
  /** Somebody has asked for it: it says how the screen hangs. */
  isLocked: boolean;
  handleWebSocketOrientationRequest(orientation: unknown): Promise<void>;
}

/** The orientation that the dashboard asks for. No screen turns its picture by it yet. */
export const useOrientationStore = create<OrientationStore>()((set) => ({
  currentOrientation: 'portrait',
  isLocked: false,

  async handleWebSocketOrientationRequest(orientation) {
    const currentOrientation = SUPPORTED.find((supported) => supported === orientation);
    if (!currentOrientation) {
      log.warn('Orientação não suportada', { orientation });
      return;
    }
    set({ currentOrientation, isLocked: true });
    log.info('Orientação alterada', { orientation: currentOrientation });
  },
}));
