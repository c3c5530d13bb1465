import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { isMediaExpired, isMediaInSchedule, isOnDisk } from '../media/playability';
import type { PlaylistStateManager } from './PlaylistStateManager';

const log = getLogger('media-navigation');

const MIN_STEP_MS = 500;
const MARGIN_MS = 20;

/** Moves through the playlist, past what can't be shown now. */
export class NavigationEngine {
  private pending: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly state: PlaylistStateManager) {}

  next(): void {
    this.step(1);
  }

  previous(): void {
    this.step(-1);
  }

  goToMedia(requested: number): void {
    const { medias, currentIndex } = this.state;
    const { length } = medias;
    if (length > 0 && !(requested in medias)) {
      log.warn('Índice inválido', { requested, range: `0-${length - 1}` });
      return;
    }
    const order = Array.from(medias, (_, offset) => (requested + offset) % length);
    const index = order.find((candidate) => {
      const media = medias[candidate];
      const reason = whyNot(media);
      if (reason) {
        log.warn(`Skipping media during navigation (${reason})`, { index: candidate, mediaId: media?.id });
      }
      return reason === null;
    });
    if (index === undefined) {
      log.warn('No valid media found after checking all candidates', { requested, length });
      return;
    }
    if (index !== currentIndex) {
      log.info('Navegação realizada', { index, title: medias[index]?.title, type: medias[index]?.type });
    } else if (length === 1 || index !== requested) {
      const redirected = index !== requested;
      log.info('Only playable media — restarting playback at same index', { index, length, redirected });
    } else {
      log.debug('goToMedia ignorado — índice já é o atual', { index });
      return;
    }
    this.cancelPending();
    this.state.markNavigated(index);
  }

  /** False when there is no other item whose file is here. */
  skipToNextCached(): boolean {
    const { medias, currentIndex, currentMedia } = this.state;
    if (medias.length < 2) return false;
    const following = [...medias.slice(currentIndex + 1), ...medias.slice(0, currentIndex)];
    const next = following.find((media) => isOnDisk(media) && whyNot(media) === null);
    if (!next) {
      log.warn('[SKIP] No cached alternative found — all media uncached', {
        count: medias.length,
        currentIndex,
      });
      return false;
    }
    log.info('[SKIP] Skipping to next cached media', {
      from: currentMedia?.id.slice(0, 8),
      to: next.id.slice(0, 8),
      steps: following.indexOf(next) + 1,
      type: next.type,
    });
    this.goToMedia(medias.indexOf(next));
    return true;
  }

  cancelPending(): void {
    clearTimeout(this.pending);
  }

  private step(by: 1 | -1): void {
    if (this.state.medias.length === 0) {
      log.warn('Nenhuma mídia disponível para navegação');
      return;
    }
    const from = this.state.currentMedia?.id;
    const move = () => {
      const { medias, currentIndex, currentMedia } = this.state;
      // A new list may have brought another item to the screen meanwhile.
      if (currentMedia?.id !== from) return;
      this.goToMedia((currentIndex + by + medias.length) % medias.length);
    };
    const elapsed = uptimeMs() - this.state.lastChangeTimestamp;
    if (elapsed >= MIN_STEP_MS) {
      move();
      return;
    }
    // Somebody who presses the key several times wants one step, and gets to see where it leads.
    const wait = MIN_STEP_MS - elapsed + MARGIN_MS;
    log.debug('Navegação muito rápida - reagendando', { by, elapsed, wait });
    this.cancelPending();
    this.pending = setTimeout(move, wait);
  }
}

/** Null when the item can be shown. */
function whyNot(media: Media | undefined): string | null {
  if (media?.isActive !== true) return 'inactive';
  if (!isMediaInSchedule(media) || isMediaExpired(media)) return 'out-of-schedule/expired';
  return media.isDownloaded === false ? 'undownloaded' : null;
}
