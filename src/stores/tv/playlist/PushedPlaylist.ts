import { guarded } from '../../../lib/guarded';
import { withoutAbsent } from '../../../lib/withoutAbsent';
import { getLogger } from '../../../services/logging/getLogger';
import type { Media } from '../../../services/media/Media';
import { readMediaFields, toMedia } from '../../../services/media/serverMedia';
import type { MediaController } from '../../../services/playlist/MediaController';
import type { Timer, TVStoreApi } from '../state';
import { createMediaController } from './mediaControllerCallbacks';
import { playStored } from './playStored';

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
  private waiting: readonly Media[] | null = null;
  private listTimer: Timer | undefined;
  private changes: MediaChange[] = [];
  private changesTimer: Timer | undefined;

  constructor(private readonly store: TVStoreApi) {}

  /** Of lists that follow one another closely only the last is played. */
  playSoon(medias: readonly Media[]): void {
    this.forgetWaiting();
    this.waiting = medias;
    this.listTimer = setTimeout(() => this.playWaiting(), DEBOUNCE_MS);
  }

  /** At once, before a newer list is asked for, which it would replace. */
  playWaiting(): void {
    if (this.waiting) this.start(this.waiting);
    // No more than that: what has changed while it waited is newer, and stays.
    this.waiting = null;
  }

  play(medias: readonly Media[], failureText?: string): void {
    this.forgetWaiting();
    this.start(medias, failureText);
  }

  private start(medias: readonly Media[], failureText = 'Erro ao aplicar setMedias (debounced)'): void {
    // Its owner may have gone while it waited.
    if (!this.store.getState().authenticated) return;
    void guarded(log.error, failureText, () => this.engine().setMedias(medias));
  }

  /** A list that comes before the player is initialised makes the engine that plays it. */
  private engine(): MediaController {
    const { _mediaController } = this.store.getState();
    if (_mediaController) return _mediaController;
    log.info('MediaController não disponível para medias_updated');
    const made = createMediaController(this.store);
    this.store.setState({ _mediaController: made });
    return made;
  }

  /** Applied together with those that come with it. */
  change(change: MediaChange): void {
    this.changes.push(change);
    // Not put off by the next change: a server that sends one after the other would never see any applied.
    this.changesTimer ??= setTimeout(() => void this.applyChanges(), DEBOUNCE_MS);
  }

  private async applyChanges(): Promise<void> {
    const { changes } = this;
    // They may come before the playlist is back from the disk.
    await playStored(this.store);
    if (this.changes !== changes) return;
    const medias = changes.reduce(withChange, this.store.getState()._mediaController?.received ?? []);
    log.info('Applying batched media_status_updates', { updates: changes.length, medias: medias.length });
    this.play(medias, 'Erro ao aplicar batched status updates');
  }

  /** A new list knows of everything that came before it. */
  private forgetWaiting(): void {
    clearTimeout(this.listTimer);
    this.waiting = null;
    clearTimeout(this.changesTimer);
    this.changesTimer = undefined;
    this.changes = [];
  }
}

/** An item may come more than once in a list. */
function withChange(medias: readonly Media[], { id, action, media }: MediaChange): readonly Media[] {
  if (action === 'media_deleted') return medias.filter((each) => each.id !== id);
  if (medias.some((each) => each.id === id)) {
    return medias.map((each) => (each.id === id ? { ...each, ...readChange(media) } : each));
  }
  const added = toMedia(media);
  return added ? [...medias, added] : medias;
}

/** Only what the server names. Of the two durations it may name either one. */
function readChange(media: unknown): Partial<Media> {
  const fields = readMediaFields(media);
  const { duration = fields.displayDuration, displayDuration = fields.duration } = fields;
  return { ...fields, ...withoutAbsent({ duration, displayDuration }) };
}
