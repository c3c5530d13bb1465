/** The sticks in the television, what somebody has chosen from them, and what plays. */
import { create } from 'zustand';

import { LooseContact } from '../services/usb/LooseContact';
import { storedUSBPlaylist } from '../services/usb/StoredUSBPlaylist';
import { USBStorageService, USBThumbnailService } from '../services/usb/usbServices';
import { createPlaybackSlice, type PlaybackServices } from './usb/playbackSlice';
import { createSelectionSlice } from './usb/selectionSlice';
import { INITIAL, type USBPlaylistStore } from './usb/state';
import { createSticksSlice } from './usb/sticksSlice';

export type { USBPlaylistStore } from './usb/state';

function createUSBPlaylistStore(given: Partial<PlaybackServices> = {}) {
  const services: PlaybackServices = {
    storage: USBStorageService,
    thumbnails: USBThumbnailService,
    stored: storedUSBPlaylist,
    contact: new LooseContact(),
    ...given,
  };
  return create<USBPlaylistStore>()((set, get) => ({
    ...INITIAL,
    isModuleAvailable: false,
    isInitialized: false,
    ...createSticksSlice(set, get, services),
    ...createSelectionSlice(set, get),
    ...createPlaybackSlice(set, get, services),
  }));
}

export const useUSBPlaylistStore = createUSBPlaylistStore();
export default useUSBPlaylistStore;

export const selectIsModalVisible = (state: USBPlaylistStore) => state.isModalVisible;
export const selectIsPlaylistActive = (state: USBPlaylistStore) => state.isPlaylistActive;
export const selectIsPlaylistSeen = (state: USBPlaylistStore) => state.isPlaylistSeen;
/** What lies under it leaves the decoder to it. */
export const selectIsPlaylistGettingReady = (state: USBPlaylistStore) =>
  state.isPlaylistActive && !state.isPlaylistSeen;
export const selectPlaylist = (state: USBPlaylistStore) => state.playlist;
export const selectCurrentPlaylistIndex = (state: USBPlaylistStore) => state.currentPlaylistIndex;
export const selectDevices = (state: USBPlaylistStore) => state.devices;
export const selectSelectedDevice = (state: USBPlaylistStore) => state.selectedDevice;
export const selectMedias = (state: USBPlaylistStore) => state.medias;
export const selectSelectedMediaIds = (state: USBPlaylistStore) => state.selectedMediaIds;
export const selectSelectionOrder = (state: USBPlaylistStore) => state.selectionOrder;
export const selectIsScanning = (state: USBPlaylistStore) => state.isScanning;
export const selectScanProgress = (state: USBPlaylistStore) => state.scanProgress;
export const selectIsLoadingDevices = (state: USBPlaylistStore) => state.isLoadingDevices;
export const selectIsUSBConnected = (state: USBPlaylistStore) => state.isUSBConnected;
export const selectError = (state: USBPlaylistStore) => state.error;
export const selectIsModuleAvailable = (state: USBPlaylistStore) => state.isModuleAvailable;
export const selectOpenModal = (state: USBPlaylistStore) => state.openModal;
export const selectCloseModal = (state: USBPlaylistStore) => state.closeModal;
export const selectInitialize = (state: USBPlaylistStore) => state.initialize;
export const selectClearError = (state: USBPlaylistStore) => state.clearError;
export const selectRefreshDevices = (state: USBPlaylistStore) => state.refreshDevices;
export const selectSelectDevice = (state: USBPlaylistStore) => state.selectDevice;
export const selectToggleMediaSelection = (state: USBPlaylistStore) => state.toggleMediaSelection;
export const selectSelectAll = (state: USBPlaylistStore) => state.selectAll;
export const selectDeselectAll = (state: USBPlaylistStore) => state.deselectAll;
export const selectCanSelectMore = (state: USBPlaylistStore) => state.canSelectMore;
export const selectStartPlaylist = (state: USBPlaylistStore) => state.startPlaylist;
export const selectStopPlaylist = (state: USBPlaylistStore) => state.stopPlaylist;
export const selectNextMedia = (state: USBPlaylistStore) => state.nextMedia;
