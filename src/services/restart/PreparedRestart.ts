import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { SingleFlight } from '../../lib/SingleFlight';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeReload } from '../safeReload';
import { screen as theScreen, type Screen } from '../screen';
import { isForeground } from '../supervision/appLifecycle';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

const log = getLogger('prepared-restart');

const SHUTDOWN_LIMIT_MS = 10_000;
const WAKE_UP_LIMIT_MS = 30_000;
/** The screen is dark until the store has answered. */
const MARKS_LIMIT_MS = 5_000;

/** The screen was at rest, and the logic runs on. Any other failure came before. */
export class RestartFailed extends Error {}

/** Nothing restarts from behind something else: it is worth another try as soon as the player is back. */
export class PlayerCovered extends Error {
  constructor() {
    super('O player está atrás de outra tela');
  }
}

export interface RestartRequest {
  reason: string;
  source: string;
  /** Restarts also a screen that couldn't be brought to rest. */
  insists: boolean;
  /** The screen takes too long to come to rest, and the restart comes without. */
  onTimeout: (limit: { timeoutMs: number }) => void;
}

/**
 * The one way in which updates and the night restart the logic: the screen comes to rest, then the logic restarts. When
 * no restart follows, for whatever reason, the screen goes on as if nothing had happened.
 */
export class PreparedRestart {
  private readonly flight = new SingleFlight<never>();

  constructor(
    private readonly screen: Pick<Screen, 'prepareForReload' | 'resumeAfterShutdown'> = theScreen,
    private readonly reload: typeof safeReload = safeReload,
    private readonly storage: KeyValueStore = device.storage,
    private readonly isInFront = isForeground,
  ) {}

  /** Settles only when the logic runs on, by rejecting. Whoever asks during a restart shares its outcome. */
  readonly run = (request: RestartRequest): Promise<never> => this.flight.run(() => this.restart(request));

  private async restart({ reason, source, insists, onTimeout }: RestartRequest): Promise<never> {
    // It would be refused, after the screen has come to rest for it.
    if (!this.isInFront()) throw new PlayerCovered();
    try {
      await this.shutDown(onTimeout).catch((error: unknown) => {
        log.error('Falha no shutdown coordenado', { reason, error: errorText(error) });
        if (!insists) throw error;
      });
      await guarded(log.error, '❌ PHASE 5 FAILED - key-value store write error', () =>
        inTime(this.storage.setMany(marks()), MARKS_LIMIT_MS, undefined),
      );
      const refusal = await this.reload(reason, source, { force: true }).catch(errorText);
      throw refusal === 'covered' ? new PlayerCovered() : new RestartFailed(refusal);
    } catch (error) {
      await this.wakeUp();
      throw error;
    }
  }

  private async shutDown(onTimeout: RestartRequest['onTimeout']): Promise<void> {
    const abort = new AbortController();
    await inTime(this.screen.prepareForReload(abort.signal), SHUTDOWN_LIMIT_MS, undefined, () => {
      onTimeout({ timeoutMs: SHUTDOWN_LIMIT_MS });
      abort.abort();
    });
  }

  private async wakeUp(): Promise<void> {
    log.warn('Nenhum reload aconteceu — retomando a tela');
    await guarded(log.warn, 'Falha ao remover marcas de reload', () =>
      inTime(
        this.storage.removeMany([ACCOUNT_KEYS.POST_RELOAD, ACCOUNT_KEYS.LAST_RELOAD_TIMESTAMP]),
        MARKS_LIMIT_MS,
        undefined,
      ),
    );
    await guarded(log.error, 'Falha ao retomar a tela', () =>
      inTime(this.screen.resumeAfterShutdown(), WAKE_UP_LIMIT_MS, undefined),
    );
  }
}

const marks = () =>
  new Map([
    [ACCOUNT_KEYS.POST_RELOAD, 'true'],
    [ACCOUNT_KEYS.LAST_RELOAD_TIMESTAMP, String(Date.now())],
    // However short this run was, nothing has ended it.
    [ACCOUNT_KEYS.SHORT_LIVES, '0'],
  ]);

export const restartPrepared = new PreparedRestart().run;
