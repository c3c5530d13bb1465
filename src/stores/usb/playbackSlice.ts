/*
 * Plays the chosen files of a stick in a loop, and brings them back when they can be found again.
 * Stopping turns what plays into `pendingResume`; a timer then calls `resumePlaylistIfPossible`,
 * which either plays or sets the timer for a later look. The timer and its flags live in the
 * closure, and everything that the screen reads lives in the store. The record on the disk changes
 * only when a playlist is started or forgotten, so a mere stop doesn't outlast a restart.
 */
import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { getLogger } from '../../services/logging/getLogger';
import type { StoredFact } from '../../services/persistence/StoredFact';
import { isSomebodyChoosing } from '../../services/remoteControl/isSomebodyChoosing';
import { isWary } from '../../services/restart/ShortLives';
import { canRunFeature } from '../../services/supervision/degradationPolicy';
import type { LooseContact } from '../../services/usb/LooseContact';
import { playlistOn, toPlaylistRecord, type USBPlaylistRecord } from '../../services/usb/StoredUSBPlaylist';
import {
  dedupeDevices,
  deriveIsConnected,
  USB_IMAGE_DURATION_SECONDS,
  type USBDevice,
  type USBMediaFile,
  type USBStorageService,
  type USBThumbnailService,
} from '../../services/usb/usbServices';
import { isLocalMode } from '../localModeStore';
import { useLocalPlaylistStore } from '../localPlaylistStore';
import {
  type GetState,
  NOTHING_PLAYS,
  type PlaybackActions,
  type SetState,
  type USBPlaylistState,
} from './state';

const log = getLogger('usb-playlist-store');

/** A stick can take its time until it can be read. */
const LOOK_AGAIN = { baseMs: 5000, maxMs: 600_000 };

/**
 * The slice of the sticks takes the same services: it reads `stored` at the start and notes
 * removals in `contact`, while this one writes the record and clears the contact.
 */
export interface PlaybackServices {
  storage: typeof USBStorageService;
  thumbnails: typeof USBThumbnailService;
  stored: StoredFact<USBPlaylistRecord>;
  contact: LooseContact;
}

/** Without an account, and without pictures from phones, there is nothing else to show. */
const isOnlyContent = () => isLocalMode() && useLocalPlaylistStore.getState().items.length === 0;

/** What plays from a stick, for as long as the stick is there, and again when it is back. */
export function createPlaybackSlice(
  set: SetState,
  get: GetState,
  { storage, thumbnails, stored, contact }: PlaybackServices,
): PlaybackActions {
  // From `rest` to `goOn`. It keeps new timers from being set and makes a look that is under way
  // end without playing.
  let isResting = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Since the last change of the sticks. */
  let failedLooks = 0;
  /** This television can show nothing of it. */
  let isUnplayable = false;
  /** What was found before a stick went or came counts no more. */
  let newestLook = 0;

  // There is one timer at most, and a new call replaces it. The number is raised before the early
  // return, so that a look under way is dropped even when no other follows.
  const lookIn = (ms: number) => {
    clearTimeout(timer);
    newestLook += 1;
    const { pendingResume, isPlaylistActive } = get();
    if (!pendingResume || isPlaylistActive || isResting) return;
    timer = setTimeout(() => void get().resumePlaylistIfPossible(), ms);
  };

  // The first failure counts as attempt 1; the waits are held between 5 seconds and 10 minutes by
  // the limits in `LOOK_AGAIN`.
  const lookAgain = () => {
    failedLooks += 1;
    lookIn(computeBackoffDelay({ attempt: failedLooks, ...LOOK_AGAIN }));
  };

  // Leaves `isPlaylistSeen` alone: after a stop it is false, and `showPlaylist` has to set it
  // again.
  const play = (playlist: readonly USBMediaFile[], playlistPath: string): Partial<USBPlaylistState> => ({
    isPlaylistActive: true,
    playlist,
    playlistPath,
    currentPlaylistIndex: 0,
    pendingResume: null,
    error: null,
  });

  // The record is laid on the path of each stick in turn, since the same stick can come back under
  // another one. It is all or nothing: with 39 of 40 files readable, the next stick is tried. A
  // file without an answer counts as missing.
  const findOn = async (devices: readonly USBDevice[], record: USBPlaylistRecord) => {
    for (const { path } of devices) {
      const playlist = playlistOn(record, path);
      const answers = await Promise.all(playlist.map((file) => storage.checkPath(file.path)));
      const found = answers.filter((answer) => answer?.exists && answer.isReadable).length;
      if (found === playlist.length) return { playlist, path };
      log.info('Retomada abortada - mídias faltando', { esperadas: playlist.length, encontradas: found });
    }
    return null;
  };

  const moveBy = (step: 1 | -1) => {
    const { playlist, currentPlaylistIndex: from } = get();
    const name = step === 1 ? 'next' : 'previous';
    if (playlist.length === 0) {
      log.warn(`${name}Media ignorado - playlist vazia`);
      return;
    }
    // The length is added because `%` keeps the sign in JavaScript: back from 0 of 3 is (0 - 1 +
    // 3) % 3 = 2, not -1.
    const to = (from + step + playlist.length) % playlist.length;
    set({ currentPlaylistIndex: to });
    log.debug(step === 1 ? 'Next media' : 'Previous media', { from, to });
    // One look at the stick for each round is enough; with a single file, that is every step.
    if (to === 0) void noticeRemoval();
  };

  /** Some televisions don't tell when a stick goes, and show its pictures from their cache for ever. */
  const noticeRemoval = async () => {
    const path = get().playlistPath;
    const answer = path === null ? null : await storage.checkPath(path);
    // The playlist may have ended meanwhile, without a picture.
    const isListed = get().devices.some((device) => device.path === path);
    // Only a clear no ends the playlist. A null, when the storage gave no answer, lets it play on.
    if (answer?.exists === false && path !== null && isListed) await get().handleUSBUnmounted(path);
  };

  return {
    startPlaylist() {
      const { selectionOrder, medias, selectedDevice } = get();
      if (selectionOrder.length === 0) {
        log.warn('Cannot start playlist - no medias selected');
        set({ error: 'Selecione pelo menos uma mídia' });
        return;
      }
      // Keeps the order of choosing and drops ids whose file is no longer listed: b, x, a becomes
      // b, a when x is gone.
      const playlist = selectionOrder.flatMap((id) => medias.find((file) => file.id === id) ?? []);
      if (playlist.length === 0 || !selectedDevice) {
        log.warn('Cannot start playlist - selected medias no longer available');
        set({ error: 'Mídias selecionadas não estão mais disponíveis' });
        return;
      }
      log.info('Starting USB playlist', { count: playlist.length });
      contact.forget();
      // Hiding the dialog also ends a running batch of thumbnails, which asks for
      // `isModalVisible`.
      set({ ...play(playlist, selectedDevice.path), isModalVisible: false });
      void stored.set(toPlaylistRecord(playlist, selectedDevice.path));
    },

    stopPlaylist() {
      log.info('Stopping USB playlist');
      // A second stop finds `playlistPath` null and keeps the record of the first, instead of
      // replacing it with an empty one. No timer is set here: whoever stops it calls `awaitStick`
      // or `giveWay` if it shall come back.
      set(({ playlist, playlistPath, pendingResume }) => ({
        ...NOTHING_PLAYS,
        pendingResume: playlistPath === null ? pendingResume : toPlaylistRecord(playlist, playlistPath),
      }));
    },

    showPlaylist() {
      // A picture that is ready only after the stop must not claim the screen.
      if (get().isPlaylistActive) set({ isPlaylistSeen: true });
    },

    giveWay() {
      // Has to come first: `lookAgain` sets no timer while the playlist is active or nothing is
      // pending.
      get().stopPlaylist();
      isUnplayable = true;
      lookAgain();
    },

    async resumePlaylistIfPossible() {
      const { isPlaylistActive, pendingResume: record } = get();
      if (isPlaylistActive || !record) return false;
      if (isSomebodyChoosing()) {
        // Not a failure, so the wait stays at 5 seconds and the count isn't raised.
        lookIn(LOOK_AGAIN.baseMs);
        return false;
      }
      const look = newestLook;
      const devices = await storage.findDevices();
      const found = devices && (await findOn(devices, record));
      // What plays may be what brings the player down again and again.
      const isSafe = !(await isWary()) && canRunFeature('usbScan');
      // The sticks, the playlist or the rest may have changed during the waits above. No timer is
      // needed here: whoever raised the number has already set one if it was due.
      if (look !== newestLook || get().pendingResume !== record || isResting) return false;
      // Not every television tells when a stick goes.
      if (devices && !found) isUnplayable = false;
      // A null means that the sticks couldn't be read, which says nothing about whether they are
      // gone. A playlist that couldn't be shown is refused even when all its files are there,
      // unless it is the only content.
      if (!devices || !found || (isUnplayable && !isOnlyContent()) || !isSafe) {
        lookAgain();
        return false;
      }
      log.info('Retomando playlist USB após reconexão', { count: found.playlist.length });
      set({
        ...play(found.playlist, found.path),
        devices: dedupeDevices(devices),
        isUSBConnected: deriveIsConnected(devices),
      });
      return true;
    },

    // A change of the sticks makes old failures worthless, so the waits begin small again. A stick
    // that comes and goes starts `stayMs` anew each time, and is looked at only once it stays.
    awaitStick() {
      failedLooks = 0;
      isUnplayable = false;
      lookIn(contact.stayMs);
    },

    nextMedia: () => moveBy(1),
    previousMedia: () => moveBy(-1),

    getCurrentMedia() {
      const { playlist, currentPlaylistIndex } = get();
      return playlist[currentPlaylistIndex] ?? null;
    },
    getMediaDuration: ({ type }) => (type === 'image' ? USB_IMAGE_DURATION_SECONDS * 1000 : 0),

    rest() {
      // Set even when nothing plays, because a timer may still be running: its look then ends at
      // the check of `isResting`.
      isResting = true;
      if (!get().isPlaylistActive) return;
      get().stopPlaylist();
      log.info('PHASE 1: USB playlist stopped for OTA shutdown');
    },
    goOn() {
      // Without a rest before it, this would wipe the failed looks and let an unplayable playlist
      // be tried again.
      if (!isResting) return;
      isResting = false;
      get().awaitStick();
    },

    async forget() {
      clearTimeout(timer);
      // A look under way compares `pendingResume` with its own record, so clearing it here also
      // stops that look.
      set({ ...NOTHING_PLAYS, pendingResume: null });
      get().deselectAll();
      await Promise.all([stored.set(null), thumbnails.clearCache()]);
    },

    giveUp() {
      set({ isModuleAvailable: false, isModalVisible: false, error: null });
      void get().forget();
    },
  };
}
