/*
 * Follows the sticks as they come and go, lists the files of the chosen one and adds their
 * pictures. Mount and unmount events, the start and the opening of the dialog all lead to
 * `refreshDevices`, which lets go of lost sticks and, if the dialog is open, reads a stick through
 * `selectDevice`. Storage is slow, so refreshes, scans and batches are numbered, and one that has
 * been overtaken drops its result. Playback is the other slice's work: this one tells it when to
 * stop and when to wait for a stick.
 */
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../../services/logging/getLogger';
import {
  dedupeDevices,
  deriveIsConnected,
  isActiveDeviceAffected,
  removeDeviceByPath,
} from '../../services/usb/usbServices';
import type { PlaybackServices } from './playbackSlice';
import {
  type GetState,
  INITIAL,
  NO_STICK,
  NOTHING_CHOSEN,
  type SetState,
  type SticksActions,
  USB_REMOVED,
} from './state';

const log = getLogger('usb-playlist-store');

/** Hundreds of films take minutes. From then on the pictures come while somebody chooses. */
const THUMBNAIL_PATIENCE_MS = 5000;
/** A television that draws each step of thousands gets nothing else done. */
const PROGRESS_MS = 250;

/** Which sticks are in the television, and what the chosen one holds. */
export function createSticksSlice(
  set: SetState,
  get: GetState,
  { storage, thumbnails, stored, contact }: PlaybackServices,
): SticksActions {
  // What ends the two subscriptions of `initialize`; `reset` calls them.
  let releases: (() => void)[] = [];
  let newestRefresh = 0;
  /** A scan that isn't the newest any more has nothing to say. */
  let newestScan = 0;
  // A scan and a reopened dialog can each start a batch for the same list, which the number of the
  // scan can't tell apart.
  let newestBatch = 0;

  // Only warns; it is `openModal` that asks for the permission, when somebody stands before the
  // screen.
  const checkPermission = async () => {
    const { granted } = await storage.checkStoragePermission();
    if (!granted) log.warn('Storage permission NOT granted - USB scan will likely fail');
  };

  const tellDevice = async () => {
    const info = await storage.getDeviceInfo();
    if (!info) return;
    const { detectedType, manufacturer, model, board, searchPaths } = info;
    log.info('Device detection info', {
      detectedType,
      manufacturer,
      model,
      board,
      searchPaths: searchPaths.length,
    });
  };

  const startPolling = async () => {
    if (await storage.startPolling()) {
      log.info('USB polling started (fallback for devices without broadcasts)');
    }
  };

  const findLastPlaylist = async () => {
    const pendingResume = await stored.read();
    // Reading takes time: a playlist that somebody has started meanwhile is newer than the one on
    // the disk.
    if (!pendingResume || get().isPlaylistActive) return;
    set({ pendingResume });
    // Only after the record is set, since without one no look is planned.
    get().awaitStick();
  };

  /** Takes what is of this stick from the screen, at once. Tells whether anybody was working with it. */
  const loseStick = (path: string): boolean => {
    // Read before anything is cleared: the stop empties `playlistPath` and the steps below empty
    // `lastUSBPath`, yet the answer at the end depends on both.
    const { devices, selectedDevice, lastUSBPath, playlistPath, isPlaylistActive } = get();
    const wasPlaying = isPlaylistActive && playlistPath === path;
    // First of all: the system ends a process that keeps a file of a stick which is gone.
    if (wasPlaying) get().stopPlaylist();
    set(removeDeviceByPath(devices, path));
    if (selectedDevice?.path === path) {
      // Makes a scan of this stick outdated. That scan then returns without ending `isScanning`,
      // so `NO_STICK` has to do it.
      newestScan += 1;
      set(NO_STICK);
    }
    if (lastUSBPath === path) set({ lastUSBPath: null });
    const selectedDevicePath = selectedDevice?.path ?? null;
    return wasPlaying || isActiveDeviceAffected({ unmountedPath: path, selectedDevicePath, lastUSBPath });
  };

  /** For as long as the dialog is open. */
  const addThumbnails = async () => {
    newestBatch += 1;
    const batch = newestBatch;
    const scan = newestScan;
    // A newer batch, another scan or a closed dialog ends the work.
    const isWanted = () => batch === newestBatch && scan === newestScan && get().isModalVisible;
    const sinceTold = new Stopwatch();
    // Works on the files as they are now, not as they were when the batch began, so that ticks
    // made meanwhile survive. Files without a new picture stay the same objects.
    const show = (made: ReadonlyMap<string, string>) =>
      set(({ medias }) => ({
        medias: medias.map((file) => {
          const thumbnail = made.get(file.id);
          return thumbnail === undefined || thumbnail === file.thumbnail ? file : { ...file, thumbnail };
        }),
      }));

    const { medias } = get();
    const made = await thumbnails.generateThumbnailsBatch(
      medias,
      (current, total, madeSoFar) => {
        // Steps that are skipped lose nothing: the last `show` brings all that was made.
        if (sinceTold.isWithin(PROGRESS_MS)) return;
        sinceTold.start();
        // `current` counts from 1, so step 1 is the file at index 0.
        const currentFile = medias[current - 1]?.filename;
        // While `selectDevice` still waits, the dialog shows numbers; once its patience is over,
        // the pictures themselves appear as they are made.
        if (get().isScanning) {
          set({ scanProgress: { phase: 'thumbnails', current, total, ...(currentFile && { currentFile }) } });
        } else show(madeSoFar);
      },
      isWanted,
    );
    // Asks only for the scan: pictures finished before the dialog was closed are kept for the next
    // time.
    if (scan === newestScan) show(made);
  };

  return {
    async initialize() {
      if (get().isInitialized) {
        log.debug('USB store already initialized - skipping');
        return;
      }
      const isModuleAvailable = storage.isModuleAvailable();
      // Set before the first wait, so that a second call meanwhile doesn't subscribe twice.
      set({ isModuleAvailable, isInitialized: true });
      if (!isModuleAvailable) {
        log.warn('USB module not available');
        return;
      }
      log.info('Initializing USB playlist store');
      // Before the first search, so that a stick that comes during it is noticed.
      releases = [
        storage.onUSBMounted(({ path }) => void get().handleUSBMounted(path)),
        storage.onUSBUnmounted(({ path }) => void get().handleUSBUnmounted(path)),
      ];
      // The disk may take its time.
      void findLastPlaylist();
      await guarded(log.error, 'Failed to initialize USB store', async () => {
        await Promise.all([checkPermission(), tellDevice(), startPolling(), get().refreshDevices()]);
        log.info('USB store initialized successfully');
      });
    },

    async openModal() {
      if (!get().isModuleAvailable) {
        set({ error: 'Funcionalidade USB não disponível neste dispositivo' });
        return;
      }
      log.info('Opening USB playlist modal');
      set({ isModalVisible: true, error: null });
      await storage.ensureStoragePermission();
      // If the refresh starts a scan, the number changes and that scan makes its own pictures.
      // Only a list that was already there needs a batch from here.
      const scan = newestScan;
      await get().refreshDevices();
      // Those that were made while it was last open are there at once.
      if (scan === newestScan && !get().isScanning && get().medias.length > 0) void addThumbnails();
    },

    closeModal() {
      log.info('Closing USB playlist modal');
      // A running scan isn't called off: its list and the ticks are still there when the dialog
      // opens again.
      set({ isModalVisible: false, error: null, scanProgress: null });
    },

    async refreshDevices() {
      newestRefresh += 1;
      const refresh = newestRefresh;
      set({ isLoadingDevices: true, error: null });
      const found = await storage.findDevices();
      // The newer refresh ends `isLoadingDevices`, so this one leaves it alone.
      if (refresh !== newestRefresh) return;
      // Null is a failed search and leaves the known sticks as they were; an empty list means that
      // there are none.
      if (!found) {
        log.error('Failed to refresh devices');
        // That a stick has gone stays true.
        const error = get().error === USB_REMOVED ? USB_REMOVED : 'Erro ao buscar dispositivos USB';
        set({ isLoadingDevices: false, error });
        return;
      }
      const devices = dedupeDevices(found);
      set({ devices, isLoadingDevices: false, isUSBConnected: deriveIsConnected(devices) });
      log.info('USB devices refreshed', { count: devices.length });

      // Not every television tells when a stick goes.
      for (const used of [get().selectedDevice?.path, get().playlistPath]) {
        // When the chosen stick is also the one that plays, its path comes twice, and the second
        // round finds nothing left to clear.
        if (!used || devices.some(({ path }) => path === used)) continue;
        loseStick(used);
        // After the loss, because only the stop turns the playlist into something to wait for.
        get().awaitStick();
      }
      // Thousands of files are nothing to read while nobody looks and the shop's films play.
      const { selectedDevice: chosen, medias, isScanning, isModalVisible } = get();
      // A list that has files isn't read again, which would throw away the ticks.
      if (!isModalVisible || isScanning || medias.length > 0) return;
      // With two sticks and none chosen, nothing is read until somebody picks one.
      const device = chosen ?? (devices.length === 1 ? devices[0] : undefined);
      if (device) await get().selectDevice(device);
    },

    async selectDevice(device) {
      const { path, label } = device;
      log.info('Selecting USB device', { path, label });
      newestScan += 1;
      const scan = newestScan;
      // The old list goes at once, so that nobody ticks files of the stick before while the new
      // one is read.
      set({
        ...NOTHING_CHOSEN,
        selectedDevice: device,
        medias: [],
        isScanning: true,
        scanProgress: { phase: 'scanning', current: 0, total: 0 },
        error: null,
      });
      const { medias, errors } = await storage.scanDevice(device);
      if (scan !== newestScan) {
        log.info('Scan obsoleto descartado (device trocado durante o scan)', { label });
        return;
      }
      // Some errors don't spoil the rest: with 30 files and 2 folders that failed, the 30 are
      // listed.
      if (errors.length > 0) log.warn('Scan completed with errors', { errors });
      const total = medias.length;
      // An unreadable stick isn't an empty one.
      if (errors.length > 0 && total === 0) {
        const errorMessage = errors.join('; ');
        log.error('Device scan failed', { error: errorMessage });
        set({
          isScanning: false,
          scanProgress: { phase: 'error', current: 0, total: 0, errorMessage },
          error: 'Erro ao escanear dispositivo USB',
        });
        return;
      }
      set({ medias, scanProgress: { phase: 'thumbnails', current: 0, total } });
      // Waits for 5 seconds at most; the batch isn't stopped by that and goes on behind the
      // finished scan.
      if (total > 0) await inTime(addThumbnails(), THUMBNAIL_PATIENCE_MS, undefined);
      if (scan !== newestScan) {
        log.info('Thumbnails obsoletos descartados', { label });
        return;
      }
      set({
        isScanning: false,
        scanProgress: { phase: 'complete', current: total, total },
        lastUSBPath: path,
      });
      log.info('Device scan complete', { label, total });
    },

    async handleUSBMounted(path) {
      log.info('USB mounted', { path });
      // Before the refresh, so that the time for which the stick must stay counts from its arrival
      // and not from the end of a slow search.
      get().awaitStick();
      await get().refreshDevices();
    },

    async handleUSBUnmounted(path) {
      log.info('USB unmounted', { path, lastUSBPath: get().lastUSBPath });
      // Done before any wait, so the files are let go of even if the search that follows hangs.
      const isAffected = loseStick(path);
      if (isAffected) log.warn('Active USB was unmounted!');
      // Some televisions tell it twice.
      const isNews = (isAffected && contact.noteRemoval()) || get().error === USB_REMOVED;
      // Also when nobody was using that stick: any change is a reason to look again for a playlist
      // that waits.
      get().awaitStick();
      // `isNews` had to be settled before this call, which sets `error` to null. On a second
      // notice `isAffected` is false, and only the old error tells that the message must stay.
      const refreshing = get().refreshDevices();
      // It begins by clearing the last error, and can take as long as a stick that hangs.
      if (isNews) set({ error: USB_REMOVED });
      // If the search fails, it finds `USB_REMOVED` set and keeps it in place of its own message.
      await refreshing;
    },

    clearError: () => set({ error: null }),

    reset() {
      releases.forEach((release) => release());
      releases = [];
      // Raising both numbers makes a scan or refresh that is still under way drop its result
      // instead of writing it over the cleared state.
      newestScan += 1;
      newestRefresh += 1;
      set(INITIAL);
    },
  };
}
