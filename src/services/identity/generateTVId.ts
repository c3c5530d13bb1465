import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { device, type RandomSource } from '../../platform';
import { getLogger } from '../logging/getLogger';
import type { AuthRecord } from '../persistence/records';
import { persistenceService, type PersistenceService } from '../persistenceService';
import { isAcceptable, newTvId } from './tvId';
import { recoverTvIdFromPersistedToken, tvIdClaimOf } from './tvIdFromAuthToken';
import { tvIdPersistence, type TvIdPersistence } from './tvIdPersistence';

const log = getLogger('helpers');

/**
 * Finds the TV id for this start: the one that the server wrote into the login, else the stored one, else the one
 * that an older version kept in the login, else a new one.
 */
export class TvIdCascade {
  /** A new id that no layer has taken yet: it must at least stay the same while the player runs. */
  private unstored: string | null = null;

  constructor(
    private readonly persistence: TvIdPersistence = tvIdPersistence,
    private readonly authStore: Pick<
      PersistenceService,
      'getAuthData' | 'updateAuthData'
    > = persistenceService,
    private readonly random: RandomSource = device.random,
  ) {}

  /** Never rejects. */
  async generateTVId(): Promise<string> {
    const [login, stored] = await Promise.all([this.authStore.getAuthData(), this.persistence.getTvId()]);
    const ofToken = tvIdClaimOf(login);
    if (ofToken !== null) {
      if (login?.tvId !== undefined && login.tvId !== ofToken) await this.correctLogin(ofToken);
      return this.adoptTokenId(ofToken, stored);
    }
    if (stored !== null) {
      log.info('generateTVId.persisted_reused', { tvId: stored });
      return stored;
    }
    return (await this.migrateLegacyId(login)) ?? (await this.createId());
  }

  /** After a wipe, not even an id that was never stored may come back. */
  forgetUnstoredId(): void {
    this.unstored = null;
  }

  private async adoptTokenId(ofToken: string, stored: string | null): Promise<string> {
    if (ofToken === stored) {
      log.info('generateTVId.jwt_matches_persisted', { tvId: stored });
      return stored;
    }
    try {
      const { saved } = await this.persistence.saveTvId(ofToken, { force: true, allowNonCanonical: true });
      if (!saved) throw new Error('a storage layer keeps another id');
      log.warn('generateTVId.healed_from_jwt', { tvId: ofToken, previousTvId: stored ?? '<empty>' });
      return ofToken;
    } catch (error) {
      log.warn('generateTVId.heal_from_jwt_persist_failed', { tvId: ofToken, error: errorText(error) });
      return ofToken;
    }
  }

  /** Whoever restores the login takes the id from there, and would ignore what the server addresses to this one. */
  private async correctLogin(tvId: string): Promise<void> {
    await guarded(log.warn, 'generateTVId.login_correction_failed', () =>
      this.authStore.updateAuthData((login) => (login.kind === 'found' ? { ...login.record, tvId } : null)),
    );
  }

  private async migrateLegacyId(login: AuthRecord | null): Promise<string | undefined> {
    return guarded(log.warn, 'generateTVId.legacy_migration_failed', async () => {
      const legacy = login?.tvId;
      if (!isAcceptable(legacy)) return undefined;
      const { canonical } = await this.persistence.saveTvId(legacy, { allowNonCanonical: true });
      log.info('generateTVId.legacy_migrated', { tvId: canonical });
      return canonical;
    });
  }

  private async createId(): Promise<string> {
    const tvId = (this.unstored ??= newTvId(this.random));
    try {
      const { saved, canonical } = await this.persistence.saveTvId(tvId);
      this.unstored = null;
      log.info('generateTVId.new_generated', { tvId: canonical, saved });
      return canonical;
    } catch (error) {
      const ofToken = await recoverTvIdFromPersistedToken(this.authStore);
      if (ofToken !== null) {
        log.warn('generateTVId.catch_recovered_from_jwt', { tvId: ofToken, error: errorText(error) });
        return ofToken;
      }
      log.error('generateTVId.failed_using_ephemeral_tv_prefix', { tvId, error: errorText(error) });
      return tvId;
    }
  }
}
