import { errorText } from '../../../lib/errorText';
import { guardedSync } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import type { VideoPlayer } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { fileKey } from '../../media/downloadState';
import { accountBacking, type Backing } from '../backing';
import type { Showing } from '../Showing';
import { codecFailureTracker, type CodecFailureTracker } from './codecFailureTracker';
import { lostFilms, type LostFilms } from './LostFilms';
import { MAX_RECOVERY_ATTEMPTS, remedyForStillFilm } from './remedies';

const log = getLogger('media-transition');

/** For a remedy to show its effect, before the next sign of trouble counts. */
const EFFECT_MS = 15_000;
/** A film that gets so much further than the place where it stood has been helped. */
const PAST_SEC = 1;
/** Nobody has seen such a film to its end, however long its picture stood there. */
const STUCK = 'Video stuck';
/** So many loads in a row that never settled are the player's fault, not the files'. */
const HUNG_PLAYER = 5;

/** The restarts of the logic, by the reason that the server and the next run are told. */
const RESTARTS = {
  codec_death_spiral: {
    source: 'MediaScreenContainer',
    level: 'error',
    text: '[CODEC-REFRESH] Recovery remount limit (2) — death spiral, restarting app',
  },
  decoder_death_spiral: {
    source: 'MediaTransition',
    level: 'error',
    text: 'Decoder death spiral detected (3 consecutive exhaustions) — restarting app',
  },
  codec_failure_persistent: {
    source: 'VideoEventListeners',
    level: 'error',
    text: 'Falha de codec persistente — reiniciando app p/ liberar decoders',
  },
  codec_no_retry_source: {
    source: 'VideoEventListeners',
    level: 'warn',
    text: 'Falha de codec sem fonte p/ retry — reiniciando app',
  },
  codec_release_failed: {
    source: 'VideoEventListeners',
    level: 'error',
    text: 'Codec release+retry falhou — reiniciando app',
  },
} as const;

/** Hears how the films do. */
export type Rescue = Omit<FilmRescue, 'counts'>;

/** The video player at hand. */
export interface Patient {
  readonly player: VideoPlayer;
  /** The film's file; null while it isn't known to be there. */
  readonly source: string | null;
  /**
   * Frees the decoder and plays the film from its start. False when the screen has moved on meanwhile; rejects when the
   * player doesn't answer.
   */
  loadAgain(label: 'tier1' | 'codec'): Promise<boolean>;
}

/**
 * Decides what is done about a film that doesn't play: load it again, take a new player, restart the logic, or go on with
 * the next item. It outlives the players that it replaces, and every sign of trouble ends here.
 */
export class FilmRescue {
  private patient: Patient | null = null;
  /** The showing that the next two are about. */
  private treated: number | null = null;
  private recoveryAttempts = 0;
  private stoodAt = 0;
  private readonly sinceRemedy = new Stopwatch();
  private lostInARow = 0;
  private hungLoads = 0;

  constructor(
    private readonly showing: Showing,
    /** False when there can't be one now. */
    private readonly takeNewPlayer: () => boolean,
    private readonly backing: Backing = accountBacking,
    private readonly lost: Pick<LostFilms, 'has' | 'add' | 'forgive'> = lostFilms,
    private readonly codecFailures: CodecFailureTracker = codecFailureTracker,
  ) {}

  /** What the repairs have come to, for the log. */
  get counts(): Readonly<Record<string, number>> {
    return { recoveryAttempts: this.recoveryAttempts, consecutiveExhaustions: this.lostInARow };
  }

  /** A new player is there. */
  takeOver(patient: Patient): void {
    this.patient = patient;
  }

  /** The film stands still, at this position; said for as long as that is so. False while a remedy is given its time. */
  onStill(reason: string, position: number): boolean {
    if (this.showing.hasEnded || this.sinceRemedy.isWithin(EFFECT_MS)) return false;
    if (this.treated !== this.showing.number) this.recoveryAttempts = 0;
    if (this.recoveryAttempts > 0) {
      const elapsedMs = Math.round(this.sinceRemedy.elapsedMs);
      log.warn(`Recovery hang detected (${elapsedMs}ms > ${EFFECT_MS}ms) — forcing re-escalation`);
    }
    this.sinceRemedy.start();
    this.treated = this.showing.number;
    this.stoodAt = position;
    void this.helpStillFilm(reason);
    return true;
  }

  onMoved(position: number): void {
    this.hungLoads = 0;
    if (
      this.recoveryAttempts === 0 ||
      this.treated !== this.showing.number ||
      position <= this.stoodAt + PAST_SEC
    )
      return;
    this.recoveryAttempts = 0;
    log.info('Recovery confirmed via position advance');
  }

  onPlayedOut(): void {
    this.recoveryAttempts = 0;
    this.lostInARow = 0;
    this.codecFailures.reportVideoSuccess();
    void this.lost.forgive(this.film);
  }

  /** The player has given the film up. */
  onPlayerError(message: string | undefined): void {
    const { isCodecFailure, sustainedNow, consecutiveFailures, action } =
      this.codecFailures.reportCodecError(message);
    if (sustainedNow) this.reportStall(`codec_failure:sustained:${consecutiveFailures}`);
    const reason = message ? `Video error: ${message}` : 'Video status error';
    if (isCodecFailure) void this.helpDecoder(action === 'restart', reason);
    else this.onUnplayable(reason);
  }

  /** No player will ever play this file. */
  onUnplayable(reason: string): void {
    const { showing } = this;
    if (showing.media && !showing.hasEnded) this.backing.reportUnplayableFile(showing.media);
    showing.fail(reason);
  }

  onLoadFailed(reason: string, { hasHung }: { hasHung: boolean }): void {
    this.hungLoads = hasHung ? this.hungLoads + 1 : 0;
    const goOn = () => this.showing.fail(reason);
    if (this.hungLoads >= 2 * HUNG_PLAYER) {
      this.hungLoads = 0;
      void this.restart('codec_death_spiral', goOn);
      return;
    }
    if (this.hungLoads === HUNG_PLAYER) this.takeNewPlayer();
    goOn();
  }

  /** Tells the films apart, and a film from the one that has taken its file's place. */
  private get film(): string {
    const { media } = this.showing;
    return fileKey({ ...media, id: '', type: 'video', localPath: this.patient?.source ?? media?.id ?? '' });
  }

  private async helpStillFilm(reason: string): Promise<void> {
    const isStillShown = this.showing.follow();
    const isLost = await this.lost.has(this.film);
    if (!isStillShown()) return;
    const { recoveryAttempts, stoodAt: position, lostInARow: lostBefore } = this;
    const remedy = remedyForStillFilm({ recoveryAttempts, position, isLost, lostBefore });
    const attempt = recoveryAttempts + 1;
    this.recoveryAttempts = attempt;
    if (remedy === 'load_again' || remedy === 'new_player') {
      log.warn(`Stuck detected (${reason}) — recovery attempt ${attempt}/${MAX_RECOVERY_ATTEMPTS}`, {
        position,
      });
      log.warn(`Player stuck — escalated recovery tier ${attempt}`);
    } else log.error(`Recovery attempts exhausted (${reason}) — forcing skip`, { position, remedy });
    switch (remedy) {
      case 'load_again':
        return this.loadAgain();
      case 'new_player':
        log.warn('Tier 2+ recovery — escalating to full remount');
        if (!this.takeNewPlayer()) this.showing.fail(STUCK);
        return;
      case 'codec_death_spiral':
      case 'decoder_death_spiral':
        return this.restart(remedy, () => this.giveUp());
      case 'skip':
        return isLost ? this.skip() : this.giveUp();
    }
  }

  private async loadAgain(): Promise<void> {
    if (!this.patient?.source) {
      this.showing.fail(STUCK);
      return;
    }
    try {
      if (await this.patient.loadAgain('tier1')) log.info('Tier 1 recovery: release+reload complete');
    } catch (error) {
      // The film still stands, which is soon noticed.
      log.error('Tier 1 recovery failed', { error: errorText(error) });
    }
  }

  /** A decoder that has failed is often free again after a release, whichever film it failed with. */
  private async helpDecoder(isPersistent: boolean, reason: string): Promise<void> {
    const { patient, showing } = this;
    const restart = (cause: keyof typeof RESTARTS) => this.restart(cause, () => this.onUnplayable(reason));
    if (isPersistent || (await this.lost.has(this.film))) return restart('codec_failure_persistent');
    if (!patient?.source || showing.hasEnded) return restart('codec_no_retry_source');
    try {
      if (await patient.loadAgain('codec')) log.info('Codec release+retry concluído (mesma mídia)');
    } catch (error) {
      log.error('Codec release+retry falhou', { error: errorText(error) });
      await restart('codec_release_failed');
    }
  }

  /** Once for each film. Goes on when there is no restart, and when the logic runs on after it. */
  private async restart(reason: keyof typeof RESTARTS, goOn: () => void): Promise<void> {
    const { film } = this;
    const { source, level, text } = RESTARTS[reason];
    const isStillShown = this.showing.follow();
    if (!(await this.lost.has(film))) {
      // Before the restart, which leads back to this film.
      await this.lost.add(film);
      log[level](text, { id: this.showing.media?.id });
      await this.backing
        .restart(reason, source)
        .catch((error: unknown) => log.error('Reload falhou', { error: errorText(error) }));
    }
    if (isStillShown()) goOn();
  }

  private giveUp(): void {
    this.lostInARow += 1;
    log.error(`Recovery exhausted (all tiers) — skipping media, consecutive: ${this.lostInARow}`);
    this.reportStall(`recovery exhausted (consecutive=${this.lostInARow})`);
    void this.lost.add(this.film);
    this.skip();
  }

  private skip(): void {
    const { showing } = this;
    if (showing.media) this.backing.reportUnplayableFile(showing.media);
    showing.fail(STUCK);
  }

  private reportStall(detail: string): void {
    guardedSync(log.warn, 'Falha ao enviar evento de saúde', () =>
      this.backing.reportStall(this.showing.media, detail),
    );
  }
}
