import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { SingleFlight } from '../../lib/SingleFlight';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeReload } from '../safeReload';
import { screen as theScreen, type Screen } from '../screen';
import { isForeground } from '../supervision/appLifecycle';
import { POST_RELOAD_KEY, RELOAD_TIME_KEY } from './reloadMarks';

const log = getLogger('prepared-restart');

const SHUTDOWN_LIMIT_MS = 10_000;
const WAKE_UP_LIMIT_MS = 30_000;

/** The screen was at rest, and the logic runs on. Any other failure came before. */
export class RestartFailed extends Error {}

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
    if (!this.isInFront()) throw new Error('O player está atrás de outra tela');
    try {
      await this.shutDown(onTimeout).catch((error: unknown) => {
        log.error('Falha no shutdown coordenado', { reason, error: errorText(error) });
        if (!insists) throw error;
      });
      await guarded(log.warn, 'Falha ao marcar o reload para o próximo start', () =>
        this.storage.setMany(
          new Map([
            [POST_RELOAD_KEY, 'true'],
            [RELOAD_TIME_KEY, String(Date.now())],
          ]),
        ),
      );
      const refusal = await this.reload(reason, source, { force: true }).catch(errorText);
      throw new RestartFailed(refusal);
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
      this.storage.removeMany([POST_RELOAD_KEY, RELOAD_TIME_KEY]),
    );
    await guarded(log.error, 'Falha ao retomar a tela', () =>
      inTime(this.screen.resumeAfterShutdown(), WAKE_UP_LIMIT_MS, undefined),
    );
  }
}

export const restartPrepared = new PreparedRestart().run;
