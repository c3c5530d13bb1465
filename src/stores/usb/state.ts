import type { USBPlaylistRecord } from '../../services/usb/StoredUSBPlaylist';
import type { USBDevice, USBMediaFile, USBScanProgress } from '../../services/usb/usbServices';

export interface USBPlaylistState {
  /** False on a package without the USB service, and after a crash of what draws the sticks. */
  isModuleAvailable: boolean;
  isInitialized: boolean;
  isModalVisible: boolean;
  /** The sticks in the television. */
  devices: readonly USBDevice[];
  /** The one whose files are listed. */
  selectedDevice: USBDevice | null;
  isLoadingDevices: boolean;
  /** By their names. */
  medias: readonly USBMediaFile[];
  isScanning: boolean;
  scanProgress: USBScanProgress | null;
  selectedMediaIds: readonly string[];
  /** The same ids: the order in which they were chosen is the one in which they play. */
  selectionOrder: readonly string[];
  isPlaylistActive: boolean;
  /** It has had a picture. Until then, the screen shows what it showed before. */
  isPlaylistSeen: boolean;
  currentPlaylistIndex: number;
  playlist: readonly USBMediaFile[];
  /** The stick that plays, whichever is chosen in the dialog. */
  playlistPath: string | null;
  isUSBConnected: boolean;
  /** Of the last stick that was read to its end. */
  lastUSBPath: string | null;
  /** What plays again as soon as a stick has it. */
  pendingResume: USBPlaylistRecord | null;
  error: string | null;
}

/** None of them rejects: what somebody before the screen must know stands in `error`. */
export interface SticksActions {
  initialize: () => Promise<void>;
  openModal: () => Promise<void>;
  closeModal: () => void;
  /** Lets go of what is gone, and reads the only stick while the dialog is open. */
  refreshDevices: () => Promise<void>;
  selectDevice: (device: USBDevice) => Promise<void>;
  handleUSBMounted: (path: string) => Promise<void>;
  handleUSBUnmounted: (path: string) => Promise<void>;
  clearError: () => void;
  reset: () => void;
}

export interface SelectionActions {
  toggleMediaSelection: (id: string) => void;
  selectAll: () => void;
  deselectAll: () => void;
  canSelectMore: () => boolean;
  getSelectedCount: () => number;
}

export interface PlaybackActions {
  /** Plays the selection, also at the next starts, until another one is played. */
  startPlaylist: () => void;
  /** For now: it plays again when its stick returns, and after a restart. */
  stopPlaylist: () => void;
  /** Something of it can be seen: from now on, the screen is its own. */
  showPlaylist: () => void;
  /** Nothing of it could be shown: while there is anything else, it isn't tried again until a stick comes or goes. */
  giveWay: () => void;
  /** Tells whether it has found everything that was playing on one stick. */
  resumePlaylistIfPossible: () => Promise<boolean>;
  /** The same, once the stick has stayed for long enough. */
  awaitStick: () => void;
  nextMedia: () => void;
  previousMedia: () => void;
  getCurrentMedia: () => USBMediaFile | null;
  /** In milliseconds; 0 for a film, which lasts as long as it does. */
  getMediaDuration: (file: USBMediaFile) => number;
  /** Before a restart of the logic. */
  rest: () => void;
  /** When that restart hasn't come. */
  goOn: () => void;
  /** Nothing of what was played or chosen is left. */
  forget: () => Promise<void>;
  /** What draws the sticks has crashed: until the next start there are none. */
  giveUp: () => void;
}

export type USBPlaylistStore = USBPlaylistState & SticksActions & SelectionActions & PlaybackActions;

/** The one `error` that has a notice of its own. */
export const USB_REMOVED = 'USB removido';

export const NOTHING_CHOSEN = {
  selectedMediaIds: [],
  selectionOrder: [],
} satisfies Partial<USBPlaylistState>;

export const NOTHING_PLAYS = {
  isPlaylistActive: false,
  isPlaylistSeen: false,
  currentPlaylistIndex: 0,
  playlist: [],
  playlistPath: null,
} satisfies Partial<USBPlaylistState>;

export const NO_STICK = {
  ...NOTHING_CHOSEN,
  selectedDevice: null,
  medias: [],
  isScanning: false,
  scanProgress: null,
} satisfies Partial<USBPlaylistState>;

export const INITIAL: Omit<USBPlaylistState, 'isModuleAvailable' | 'isInitialized'> = {
  ...NO_STICK,
  ...NOTHING_PLAYS,
  isModalVisible: false,
  devices: [],
  isLoadingDevices: false,
  isUSBConnected: false,
  lastUSBPath: null,
  pendingResume: null,
  error: null,
};

export type SetState = (
  change: Partial<USBPlaylistState> | ((state: USBPlaylistStore) => Partial<USBPlaylistState>),
) => void;
export type GetState = () => USBPlaylistStore;
