import { create } from 'zustand';

import { asRecord } from '../lib/records';
import { getLogger } from '../services/logging/getLogger';

const log = getLogger('audio-store');

export interface AudioStore {
  globalMuted: boolean;
  /** 0 to 1. */
  globalVolume: number;
  setGlobalMuted(muted: boolean): void;
  /** Silence mutes, and any other volume unmutes. */
  setGlobalVolume(volume: number): void;
  handleAudioControlMessage(message: unknown): void;
}

/** The sound of the playlist's videos, as the dashboard sets it. */
export const useAudioStore = create<AudioStore>()((set, get) => ({
  globalMuted: false,
  globalVolume: 0.8,

  setGlobalMuted(muted) {
    if (muted === get().globalMuted) return;
    set({ globalMuted: muted });
    log.info('Audio mute state changed', { muted });
  },

  setGlobalVolume(volume) {
    const globalVolume = Math.min(Math.max(volume, 0), 1);
    if (globalVolume === get().globalVolume) return;
    set({ globalVolume, globalMuted: globalVolume === 0 });
    log.info('Audio volume changed', { volume: globalVolume });
  },

  handleAudioControlMessage(message) {
    const outer = asRecord(message);
    const inner = asRecord(outer['data']);
    const action = outer['action'] ?? inner['action'];
    const rawVolume = outer['volume'] ?? inner['volume'];
    log.info('Received audio control message', { action, volume: rawVolume });
    switch (typeof action === 'string' ? action.toLowerCase() : '') {
      case 'mute':
        return get().setGlobalMuted(true);
      case 'unmute':
        return get().setGlobalMuted(false);
      case 'set_volume': {
        const volume = typeof rawVolume === 'string' ? Number.parseFloat(rawVolume) : rawVolume;
        if (typeof volume === 'number' && !Number.isNaN(volume)) get().setGlobalVolume(volume);
        else log.warn('set_volume without valid volume', { rawVolume });
        return;
      }
      default:
        log.warn('Unknown audio control action', { action });
    }
  },
}));
