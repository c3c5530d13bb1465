import { allDone } from '../../../lib/allDone';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { inTime } from '../../../lib/inTime';
import { InTurn } from '../../../lib/InTurn';
import { RetryPauses } from '../../../lib/RetryPauses';
import { getLogger } from '../../logging/getLogger';
import type { RadioDownloader } from '../files/RadioDownloader';
import type {
  RadioAudioEntry,
  RadioIndexEntry,
  RadioProgramme,
  RadioSnapshot,
  RadioTelemetry,
  RadioUpdate,
} from '../programme';
import type { RadioStoreApi } from '../radioStore';
import type { StoredSnapshot } from '../StoredSnapshot';
import { AudioFetcher, fetchable } from './AudioFetcher';
import {
  canActivate,
  canBeHeard,
  computeSyncDiff,
  isNewerVersion,
  isReady,
  missingIds,
} from './radioSyncDiff';

const log = getLogger('radio-sync');

export interface RadioSyncResult {
  applied: boolean;
  skipped: boolean;
  downloaded: string[];
  missing: string[];
  removed: string[];
}

export interface RadioSyncDeps {
  /** Holds the programme in force. */
  store: Pick<RadioStoreApi, 'getState'>;
  /** Keeps the next one over a restart until it is in force. */
  stored: Pick<StoredSnapshot, 'read' | 'set'>;
  downloader: Pick<RadioDownloader, 'download' | 'remove' | 'pruneOrphans' | 'removeAll'>;
  onTelemetry?: RadioTelemetry;
  getCurrentlyPlaying?: () => string | null;
  lineIsFree?: (signal: AbortSignal) => Promise<void>;
  /** Missing files have come, without a message of the server. */
  onRecovered?: () => void;
}

type NextProgramme = RadioProgramme & { readonly index: Record<string, RadioIndexEntry> };

/** A new programme doesn't wait longer for a disk that doesn't tell the former one. */
const LONGEST_READ_MS = 30_000;
const RETRY = { baseMs: 60_000, maxMs: 3_600_000 };

const SKIPPED: RadioSyncResult = { applied: false, skipped: true, downloaded: [], missing: [], removed: [] };

/**
 * Brings the files of a new programme, and then the programme into force; until then the former one plays, by the new
 * settings. What doesn't come is tried again with growing pauses, at each connection, and after a restart.
 */
export class RadioSyncService {
  /** Of the programme that is being applied. */
  activeVersion: string | null = null;
  /** Audios without a programme that are to be deleted when they leave the air. */
  readonly pendingRemovals = new Set<string>();
  /** Settles when it is known what the run before has left, or when that doesn't matter any more. */
  private loaded: Promise<void> | null = null;
  /** The newest programme, for as long as it waits for its files. */
  private next: NextProgramme | null = null;
  /** Of an update whose turn hasn't come: one without a list that overtakes it is about these. */
  private waitingAudios: RadioUpdate['audios'] = null;
  private running: AbortController | null = null;
  private readonly turns = new InTurn();
  private readonly fetcher: AudioFetcher;
  private readonly retries = new RetryPauses(() => void this.tryAgain(), RETRY);

  constructor(private readonly deps: RadioSyncDeps) {
    this.fetcher = new AudioFetcher({
      downloader: deps.downloader,
      tell: (name, data) => this.tell(name, data),
      lineIsFree: deps.lineIsFree ?? (async () => undefined),
      makeRoom: () => this.makeRoom(),
    });
  }

  /** Rejects for a programme without a version when there is one that has it. */
  async apply(update: RadioUpdate): Promise<RadioSyncResult> {
    const { version } = update;
    const isNews =
      isNewerVersion(version, this.snapshot.version) && isNewerVersion(version, this.activeVersion);
    if (!isNews) return SKIPPED;
    this.activeVersion = version;
    this.waitingAudios = update.audios ?? this.waitingAudios;
    try {
      const isListKnown = this.waitingAudios !== null || this.next !== null;
      // A disk that refuses for hours must not keep the owner from switching off what its copy plays.
      if (!isListKnown) this.deps.store.getState().applyConfig(update.config);
      await (isListKnown ? inTime(this.load(), LONGEST_READ_MS, undefined) : this.load());
      if (this.activeVersion !== version) return SKIPPED;
      return await this.run((signal) => {
        const audios = this.waitingAudios;
        this.waitingAudios = null;
        return this.bring({ ...update, audios }, signal);
      });
    } finally {
      if (this.activeVersion === version) this.activeVersion = null;
    }
  }

  /** What the run before has left: completes when the disk has told it, however long that takes. Never rejects. */
  load(): Promise<void> {
    this.loaded ??= this.readStored();
    return this.loaded;
  }

  /** Called at each connection. */
  fetchMissing(): void {
    if (this.isIncomplete) this.retries.hope();
  }

  /** Its file may be there soon: until then, nobody misses it. */
  isComing(audioId: string): boolean {
    return this.fetcher.coming.has(audioId);
  }

  /** As its file is: that of the next programme may have taken its place. */
  describe<Audio extends Pick<RadioAudioEntry, 'id'>>(audio: Audio): Audio | RadioAudioEntry {
    const { audios = [], index = {} } = this.next ?? {};
    return (isReady(index, audio.id) && audios.find(({ id }) => id === audio.id)) || audio;
  }

  /** The file of an audio has turned out to be gone, or damaged. */
  reportLost(audioId: string): void {
    log.warn('Arquivo da rádio sumiu', { audioId });
    this.lose(audioId, { path: '' });
  }

  /**
   * The player can't play the file. It gets another one, but only once: it may be the player's fault. Until that one has
   * come, the file is there to be tried again.
   */
  reportRefused(audioId: string): void {
    if (this.snapshot.index[audioId]?.wasRefused) return;
    log.warn('Arquivo da rádio recusado pelo player', { audioId });
    this.lose(audioId, { wasRefused: true });
  }

  /** Never rejects: what can't be deleted is tried again at the next change of the audio on the air. */
  async flushPendingRemovals(): Promise<void> {
    const { onAir } = this;
    for (const audioId of this.pendingRemovals) {
      if (audioId !== onAir && (await this.remove(audioId))) this.pendingRemovals.delete(audioId);
    }
  }

  /** Before a restart. When that doesn't come, the next connection goes on with what is missing. */
  rest(): void {
    this.activeVersion = null;
    this.running?.abort();
    this.retries.stop();
  }

  /** Silent at once; completes when nothing of the account is left on the disk. */
  async forget(): Promise<void> {
    this.rest();
    this.loaded = Promise.resolve();
    this.next = null;
    this.waitingAudios = null;
    this.pendingRemovals.clear();
    const { store, stored, downloader } = this.deps;
    await allDone([store.getState().reset(), stored.set(null), this.turns.run(() => downloader.removeAll())]);
  }

  private lose(audioId: string, facts: Partial<Pick<RadioIndexEntry, 'path' | 'wasRefused'>>): void {
    this.deps.store.getState().setEntryMissing(audioId, facts);
    const { next } = this;
    const entry = next?.index[audioId];
    if (entry) next.index[audioId] = { ...entry, ...facts, state: 'missing' };
    this.retries.hope();
  }

  private get snapshot(): RadioSnapshot {
    return this.deps.store.getState();
  }

  private get onAir(): string | null {
    return this.deps.getCurrentlyPlaying?.() ?? null;
  }

  private get isIncomplete(): boolean {
    const { audios, index } = this.snapshot;
    return this.next !== null || fetchable(audios, index).length > 0;
  }

  private async readStored(): Promise<void> {
    const { store, stored } = this.deps;
    await store.getState().load();
    await guarded(log.warn, 'Próxima programação não recuperada', async () => {
      const next = await stored.read();
      // A power cut may have left one that is in force.
      if (!next?.config || !isNewerVersion(next.version, this.snapshot.version)) return;
      this.next ??= { ...next, config: next.config };
    });
  }

  /** The newest interrupts whatever is still on its way. */
  private async run(work: (signal: AbortSignal) => Promise<RadioSyncResult>): Promise<RadioSyncResult> {
    this.running?.abort();
    const running = new AbortController();
    const { signal } = running;
    this.running = running;
    const result = await this.turns
      .run(async () => (signal.aborted ? SKIPPED : work(signal)))
      .finally(() => {
        if (this.running === running) this.running = null;
      });
    if (signal.aborted) return result;
    const hasProgress = result.applied || result.downloaded.length > 0;
    if (this.isIncomplete) this.retries.plan({ hasProgress });
    else this.retries.stop();
    return result;
  }

  private async tryAgain(): Promise<void> {
    if (this.running) return;
    const { next } = this;
    const { applied, downloaded } = next ? await this.apply(next) : await this.run(this.complete);
    if (applied || (!next && downloaded.length > 0)) this.deps.onRecovered?.();
  }

  /** Fetches what is missing of the programme in force. */
  private readonly complete = async (signal: AbortSignal): Promise<RadioSyncResult> => {
    // A restart may have come before the former one's files went, and these need the room.
    await this.prune();
    const { downloaded } = await this.fetcher.fetch(this.snapshot, signal, (entry) =>
      this.deps.store.getState().setEntryReady(entry.audioId, entry),
    );
    return { ...SKIPPED, downloaded };
  };

  private async bring(update: RadioUpdate, signal: AbortSignal): Promise<RadioSyncResult> {
    const { version, config } = update;
    const audios = update.audios ?? (this.next ?? this.snapshot).audios;
    const programme: RadioProgramme = { version, config, audios };
    const plan = this.planFor(programme, { isSameList: !update.audios });
    if (!plan) return SKIPPED;
    const { index, removed } = plan;
    const next: NextProgramme = { version, config, audios, index };
    for (const { id } of audios) this.pendingRemovals.delete(id);

    // Whoever switches the radio off doesn't wait for its songs.
    const isSilent = !config.enabled || !canBeHeard(audios);
    const { downloaded, isDiskFull } =
      isSilent || this.lacksNothingNew(next)
        ? { downloaded: [], isDiskFull: false }
        : await this.fetchAhead(next, signal);
    const { activate, missing } = canActivate(programme, { entries: index });
    const result = { applied: false, skipped: false, downloaded, missing, removed };
    if (signal.aborted) return result;
    if (!isSilent && (!activate || (isDiskFull && this.isFormerWhole))) {
      this.tell('radio.sync_deferred', {
        version,
        missing,
        reason: isDiskFull ? 'storage_full' : 'incomplete',
      });
      return result;
    }
    await this.activate(next, removed);
    this.tell('radio.sync_applied', {
      version,
      addedCount: downloaded.length,
      removedCount: removed.length,
      degraded: missing.length > 0,
      missing,
    });
    return { ...result, applied: true };
  }

  /** Which of its files are there, and which it doesn't need any more. Null when it isn't news any more. */
  private planFor(programme: RadioProgramme, { isSameList }: { isSameList: boolean }) {
    const { next } = this;
    const { version, index } = this.snapshot;
    const entries = { ...index, ...next?.index };
    const diff = computeSyncDiff(programme, { version, entries });
    if (diff.skip) return null;
    // A programme that is tried again keeps what it has got, with a checksum or without.
    const isSame = next !== null && programme.version !== null && next.version === programme.version;
    const reused = new Set(isSame || isSameList ? Object.keys(entries) : diff.reused);
    const planned: Record<string, RadioIndexEntry> = {};
    for (const { id, checksum } of programme.audios) {
      const entry = reused.has(id) ? entries[id] : undefined;
      planned[id] = entry ?? { audioId: id, checksum: checksum ?? '', path: '', state: 'missing' };
    }
    return { index: planned, removed: diff.toRemove };
  }

  /** What the former programme lacks as well comes later: another volume must not wait for it on a weak line. */
  private lacksNothingNew({ audios, index }: NextProgramme): boolean {
    const { audios: former, index: present } = this.snapshot;
    const lacking = new Set(missingIds(former, present));
    const { activate, missing } = canActivate({ audios }, { entries: index });
    return activate && missing.every((id) => lacking.has(id));
  }

  private async fetchAhead(next: NextProgramme, signal: AbortSignal) {
    const { store, stored } = this.deps;
    this.next = next;
    void stored.set(next);
    // Whoever changes the volume doesn't wait for songs.
    store.getState().applyConfig(next.config);
    if (this.canBeginWith(next)) void this.begin(next);
    return this.fetcher.fetch(next, signal, (entry) => {
      const { audioId } = entry;
      next.index[audioId] = { ...next.index[audioId], ...entry };
      if (this.next !== next) store.getState().setEntryReady(audioId, entry);
      else if (this.canBeginWith(next)) void this.begin(next);
      else void stored.set(next);
    });
  }

  /** Where nothing plays, a programme begins with what is there of it. */
  private canBeginWith({ audios, index }: NextProgramme): boolean {
    const { config, audios: former, index: present } = this.snapshot;
    const plays = config?.enabled === true && canActivate({ audios: former }, { entries: present }).activate;
    return !plays && canActivate({ audios }, { entries: index }).activate;
  }

  /** The rest of its files joins it one by one. */
  private async begin(next: NextProgramme): Promise<void> {
    this.next = null;
    const isStored = await this.putInForce({ ...next, index: { ...next.index } });
    if (isStored && !this.next) await this.deps.stored.set(null);
  }

  private async activate(next: NextProgramme, removed: readonly string[]): Promise<void> {
    const { store, stored } = this.deps;
    // Before any file goes: a power cut must not leave a programme without its songs.
    const isStored = await this.putInForce(next);
    this.next = null;
    for (const audioId of removed) {
      if (audioId === this.onAir) {
        this.pendingRemovals.add(audioId);
        this.tell('radio.remove_deferred', { audioId });
      } else await this.remove(audioId);
    }
    await this.prune();
    // A disk that was full has room for it now.
    if (isStored || (await store.getState().persist())) await stored.set(null);
  }

  private putInForce(snapshot: RadioSnapshot): Promise<boolean> {
    // The former one doesn't matter any more, if the disk hasn't told it yet.
    this.loaded = Promise.resolve();
    return this.deps.store.getState().applySnapshot(snapshot);
  }

  /** Deletes the files that don't belong to the programme in force. */
  private async prune(): Promise<void> {
    try {
      await this.deps.downloader.pruneOrphans([...Object.keys(this.snapshot.index), ...this.pendingRemovals]);
    } catch (error) {
      this.tell('radio.prune_failed', { error: errorText(error) });
    }
  }

  private async remove(audioId: string): Promise<boolean> {
    try {
      await this.deps.downloader.remove(audioId);
      return true;
    } catch (error) {
      this.tell('radio.remove_failed', { audioId, error: errorText(error) });
      return false;
    }
  }

  /** On a full disk the old songs give way one by one, but for the last: until the new programme can play, they do. */
  private async makeRoom(): Promise<boolean> {
    const { next, onAir } = this;
    // The songs of one programme don't give way to each other.
    if (!next) return false;
    const { index } = this.snapshot;
    const isOld = (id: string) => isReady(index, id) && !next.index[id] && id !== onAir;
    const [oldest, ...others] = Object.keys(index).filter(isOld);
    if (oldest === undefined || others.length === 0) return false;
    // What plays must not choose it any more.
    this.deps.store.getState().setEntryMissing(oldest, { path: '' });
    return this.remove(oldest);
  }

  /** The former programme is worth waiting for the disk. */
  private get isFormerWhole(): boolean {
    const { config, audios, index } = this.snapshot;
    return config?.enabled === true && audios.length > 0 && missingIds(audios, index).length === 0;
  }

  private tell(name: string, data: Readonly<Record<string, unknown>>): void {
    this.deps.onTelemetry?.(name, data);
  }
}
