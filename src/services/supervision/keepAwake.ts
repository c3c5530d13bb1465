import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { sleep } from '../../lib/sleep';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeepAwake } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { subscribeAppLifecycle } from './appLifecycle';

const log = getLogger('keep-awake');

const STATUS_LINE_MS = 300_000;
const REACTIVATION_PAUSE_MS = 100;

export interface KeepAwakeOptions {
  tag?: string;
  enabled?: boolean;
  /** For the log. */
  priority?: string;
  autoActivate?: boolean;
  monitorInterval?: number;
  autoReactivate?: boolean;
}

/**
 * Keeps the screen lit. The system can't promise that to an application in the background, forgets it with a window that
 * it makes anew, and tells nobody: so it is asked again at each return, and every now and then.
 */
export class ScreenKeeper {
  isActive = false;
  monitoringEnabled = false;
  private readonly options: Required<KeepAwakeOptions>;
  private readonly sinceStatusLine = new Stopwatch();

  constructor(
    { tag, monitorInterval, ...options }: KeepAwakeOptions = {},
    private readonly facility: KeepAwake = device.keepAwake,
  ) {
    this.options = {
      tag: tag || 'quenvaris-tv-app',
      monitorInterval: monitorInterval || 30_000,
      enabled: options.enabled ?? true,
      priority: options.priority ?? 'high',
      autoActivate: options.autoActivate ?? true,
      autoReactivate: options.autoReactivate ?? true,
    };
  }

  /** Returns the stop, which lets the screen sleep. */
  readonly start = (): (() => void) => {
    const { enabled, autoActivate, autoReactivate } = this.options;
    if (!enabled || !autoActivate) return () => void this.deactivate();
    const activation = guarded(log.warn, 'Falha na auto-ativação do keep awake', this.activate);
    const stopMonitoring = autoReactivate ? this.startKeepAwakeMonitoring() : () => undefined;
    return () => {
      stopMonitoring();
      void activation.then(this.deactivate);
    };
  };

  /** Rejects when the system refuses. */
  readonly activate = async (): Promise<void> => {
    if (this.isActive) return log.debug('Keep awake já está ativo');
    const { tag, priority } = this.options;
    await this.ask();
    log.info('Keep awake ativado com sucesso', { tag, priority });
  };

  readonly deactivate = async (): Promise<void> => {
    if (!this.isActive) return log.debug('Keep awake já está inativo');
    this.isActive = false;
    await guarded(log.warn, 'Erro ao desativar keep awake', () => this.facility.release(this.options.tag));
    log.info('Keep awake desativado');
  };

  readonly toggle = (): Promise<void> => (this.isActive ? this.deactivate() : this.activate());

  readonly forceReactivate = async (): Promise<void> => {
    await this.deactivate();
    await sleep(REACTIVATION_PAUSE_MS);
    await this.activate();
  };

  private startKeepAwakeMonitoring(): () => void {
    this.monitoringEnabled = true;
    const timer = setInterval(() => void this.look(), this.options.monitorInterval);
    const leave = subscribeAppLifecycle(({ phase }) => {
      if (phase === 'foreground') void this.look();
    });
    return () => {
      this.monitoringEnabled = false;
      clearInterval(timer);
      leave();
    };
  }

  private async look(): Promise<void> {
    if (!this.isActive) log.warn('Keep awake não está ativo - tentando reativar');
    else if (!this.sinceStatusLine.isWithin(STATUS_LINE_MS)) {
      this.sinceStatusLine.start();
      log.info('Monitoramento do keep awake - status ativo');
    }
    await guarded(log.warn, 'Falha na reativação automática', () => this.ask());
  }

  private async ask(): Promise<void> {
    const { tag } = this.options;
    // What the system has forgotten still counts as held, and would not be asked for again.
    await guarded(log.debug, 'Tela não era mantida acesa', () => this.facility.release(tag));
    try {
      await this.facility.acquire(tag);
      this.isActive = true;
    } catch (error) {
      this.isActive = false;
      log.debug('Erro ao ativar keep awake', { error: errorText(error) });
      throw error;
    }
  }
}
