import { guarded } from '../../../lib/guarded';
import { withoutAbsent } from '../../../lib/withoutAbsent';
import { getLogger } from '../../../services/logging/getLogger';
import type { Media } from '../../../services/media/Media';
import { readMediaFields, toMedia } from '../../../services/media/serverMedia';
import { mediaCacheService } from '../../../services/mediaCacheService';
import type { Timer, TVStoreApi } from '../state';

const log = getLogger('media-handlers');

const DEBOUNCE_MS = 200;

interface MediaChange {
  id: string;
  action: string;
  /** As the server sent it. */
  media: unknown;
}

/** Brings into the playlist what the server pushes: whole lists, and changes of single items. */
export class PushedPlaylist {
  private listTimer: Timer | undefined;
  private changes: MediaChange[] = [];
  private changesTimer: Timer | undefined;

  constructor(private readonly store: TVStoreApi) {}

  /** Of lists that follow one another closely only the last is played. */
  playSoon(medias: readonly Media[]): void {
    this.forgetWaiting();
    this.listTimer = setTimeout(() => this.play(medias), DEBOUNCE_MS);
  }

  play(medias: readonly Media[]): void {
    this.forgetWaiting();
    const { authenticated, _mediaController } = this.store.getState();
    // A playlist makes the store "playing", which counts as authenticated: an unpaired screen would get no code.
    if (!authenticated) return;
    void guarded(log.error, 'Erro ao aplicar setMedias (debounced)', () =>
      _mediaController?.setMedias(medias),
    );
  }

  /** Applied together with those that come with it. */
  change(change: MediaChange): void {
    this.changes.push(change);
    // Not put off by the next change: a server that sends one after the other would never see any applied.
    this.changesTimer ??= setTimeout(() => void this.applyChanges(), DEBOUNCE_MS);
  }

  private async applyChanges(): Promise<void> {
    const { changes } = this;
    // Not what is played: that lacks the items that are switched off or whose time has yet to come.
    const stored = await mediaCacheService.getCachedMediaList();
    if (this.changes !== changes) return;
    const medias = new Map(
      [...this.store.getState()._rawMedias, ...stored].map((media) => [media.id, media]),
    );
    for (const { id, action, media } of changes) {
      const known = medias.get(id);
      const changed = known ? { ...known, ...readChange(media) } : toMedia(media);
      if (action === 'media_deleted' || !changed) medias.delete(id);
      else medias.set(id, changed);
    }
    log.info('Applying batched media_status_updates', { updates: changes.length, medias: medias.size });
    this.play([...medias.values()]);
  }

  /** A new list knows of everything that came before it. */
  private forgetWaiting(): void {
    clearTimeout(this.listTimer);
    clearTimeout(this.changesTimer);
    this.changesTimer = undefined;
    this.changes = [];
  }
}

/** Only what the server names. Of the two durations it may name either one. */
function readChange(media: unknown): Partial<Media> {
  const fields = readMediaFields(media);
  const { duration = fields.displayDuration, displayDuration = fields.duration } = fields;
  return { ...fields, ...withoutAbsent({ duration, displayDuration }) };
}
