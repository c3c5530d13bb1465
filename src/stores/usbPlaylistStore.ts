import { create } from 'zustand';

export interface USBPlaylistStore {
  /** A playlist from a USB stick plays on top of the screens. Nothing starts one yet. */
  isPlaylistActive: boolean;
}

export const useUSBPlaylistStore = create<USBPlaylistStore>()(() => ({ isPlaylistActive: false }));

export const selectIsPlaylistActive = (state: USBPlaylistStore) => state.isPlaylistActive;
