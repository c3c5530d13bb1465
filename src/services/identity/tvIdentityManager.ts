import { errorText } from '../../lib/errorText';
import { InTurn } from '../../lib/InTurn';
import { Listeners } from '../../lib/Listeners';
import { SingleFlight } from '../../lib/SingleFlight';
import { despareamentoGuard } from '../auth/despareamentoGuard';
import { getLogger } from '../logging/getLogger';
import { TvIdCascade } from './generateTVId';
import { isAcceptable, isCanonicalGenerated } from './tvId';
import { tvIdsMatch } from './tvIds';
import { tvIdPersistence, type TvIdPersistence } from './tvIdPersistence';
import { tvRecoveryService, type RecoveredPairing, type TvRecoveryService } from './tvRecoveryService';

type TvIdListener = (tvId: string | null, previous: string | null) => void;

const log = getLogger('tv-identity-manager');

/**
 * The one door to the TV id for the rest of the player. Whatever may change the id runs in turn, so that nothing
 * which began before a wipe writes the old id back after it.
 */
export class TvIdentityManager {
  readonly isValidTvId = isAcceptable;
  readonly isCanonicalGenerated = isCanonicalGenerated;

  private readonly turns = new InTurn();
  private readonly creating = new SingleFlight<string>();
  private readonly recovering = new SingleFlight<RecoveredPairing | null>();
  private readonly listeners = new Listeners<Parameters<TvIdListener>>((error) =>
    log.warn('tvIdentityManager.listener_failed', { error: errorText(error) }),
  );
  private lastTold: string | null = null;
  private wipes = 0;

  constructor(
    private readonly persistence: TvIdPersistence = tvIdPersistence,
    private readonly cascade: Pick<TvIdCascade, 'generateTVId' | 'forgetUnstoredId'> = new TvIdCascade(),
    private readonly recovery: Pick<TvRecoveryService, 'tryRecoverPairingByDevice'> = tvRecoveryService,
  ) {}

  /** Never rejects. */
  getOrCreate(): Promise<string> {
    return this.creating.run(() =>
      this.turns.run(async () => {
        const tvId = await this.cascade.generateTVId();
        this.tell(tvId);
        return tvId;
      }),
    );
  }

  peek(): Promise<string | null> {
    return this.turns.run(async () => {
      const tvId = await this.persistence.getTvId();
      this.tell(tvId);
      return tvId;
    });
  }

  /**
   * Makes the id by which the server calls this screen the stored one; returns the id in effect. Most messages spell an id
   * as they like. `isExact`: this one comes from the token, and the server takes no other spelling.
   */
  syncWithServer(serverTvId: string, { isExact = false } = {}): Promise<string> {
    return this.turns.run(async () => {
      const stored = await this.persistence.getTvId();
      if (!isAcceptable(serverTvId)) {
        log.warn('tvIdentityManager.syncWithServer.invalid_input');
        return stored ?? '';
      }
      const isSame = isExact ? serverTvId.trim() === stored : tvIdsMatch(serverTvId, stored);
      if (stored !== null && isSame) return stored;
      log.warn('tvIdentityManager.syncWithServer.divergence_detected', { storedTvId: stored, serverTvId });
      const { saved, canonical } = await this.persistence.saveTvId(serverTvId, {
        force: true,
        allowNonCanonical: true,
      });
      if (!saved) log.warn('tvIdentityManager.syncWithServer.not_stored', { tvId: canonical });
      this.tell(canonical);
      return canonical;
    });
  }

  /**
   * The pairing that the server remembers of this device, whose TV id then takes the place of the one made at this
   * start: the tokens are of no use under another. Rejects when the server had no answer.
   */
  tryRecoverFromServer(): Promise<RecoveredPairing | null> {
    // Each answer brings tokens that end those of the last one.
    return this.recovering.run(async () => {
      const { wipes } = this;
      const pairing = await this.recovery.tryRecoverPairingByDevice();
      // An answer that was on its way during a factory reset would pair the screen again.
      if (!pairing || this.wipes !== wipes) return null;
      try {
        await this.syncWithServer(pairing.tvId);
      } catch (error) {
        log.warn('tvIdentityManager.recover.persist_failed', { error: errorText(error) });
      }
      return pairing;
    });
  }

  /** The only way to delete the TV id. `source` names the caller. */
  async forceWipe(source: string): Promise<boolean> {
    const decision = despareamentoGuard.evaluateUnpair({ reason: 'factory_reset', source });
    if (!decision.permit || !decision.clearTvId) {
      log.error('tvIdentityManager.forceWipe.denied', { source, ...decision });
      return false;
    }
    this.wipes += 1;
    // Whoever asks from now on gets the id that follows the wipe.
    this.creating.forget();
    return this.turns.run(async () => {
      this.cascade.forgetUnstoredId();
      const isGone = await this.persistence.clearTvId();
      if (isGone) this.tell(null);
      return isGone;
    });
  }

  /** Returns the way to leave. */
  subscribeToChanges(listener: TvIdListener): () => void {
    return this.listeners.add(listener);
  }

  prepareForOTAReload(): void {
    this.listeners.clear();
    this.lastTold = null;
    this.persistence.prepareForOTAReload();
    despareamentoGuard.prepareForOTAReload();
    log.debug('tvIdentityManager.prepare_for_ota.complete');
  }

  private tell(tvId: string | null): void {
    const previous = this.lastTold;
    if (tvId === previous) return;
    this.lastTold = tvId;
    this.listeners.tell(tvId, previous);
  }
}

export const tvIdentityManager = new TvIdentityManager();
