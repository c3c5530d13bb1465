/** The way to the package's own server, which phones on the shop's network reach. Older packages have none. */
import { guarded } from '../../lib/guarded';
import {
  device,
  type NativeServiceEvents,
  type NativeServices,
  type NativeServiceTable,
} from '../../platform';
import { getLogger } from '../logging/getLogger';
import type { UploadReceivedEvent } from './mediaPersister';

const log = getLogger('native-upload-server');

export type AuthAttemptEvent = NativeServiceEvents['localUploadAuthAttempt'];

export interface ServerHandle {
  host: string;
  port: number;
}

export interface UploadTransport {
  start(): Promise<ServerHandle>;
  stop(): Promise<void>;
  isRunning(): boolean;
}

type Server = NativeServiceTable['LocalUploadServer'];

class LocalUploadTransport {
  constructor(private readonly services: NativeServices = device.nativeServices) {}

  isSupported(): boolean {
    return this.server !== null;
  }

  onAuthAttempt(listener: (event: AuthAttemptEvent) => void): () => void {
    return this.services.on('localUploadAuthAttempt', listener);
  }

  onUploadReceived(listener: (event: UploadReceivedEvent) => void): () => void {
    return this.services.on('localUploadReceived', listener);
  }

  async resolveAuth(ticket: string, ok: boolean, attemptsLeft: number, reason?: string): Promise<void> {
    await this.ask('Falha ao responder autenticação', (server) =>
      server.resolveAuth(ticket, ok, attemptsLeft, reason ?? null),
    );
  }

  async setUploadAuthorized(isAuthorized: boolean): Promise<void> {
    await this.ask('Falha ao ajustar janela de upload', (server) => server.setUploadAuthorized(isAuthorized));
  }

  async setPageHtml(html: string): Promise<void> {
    await this.ask('Falha ao enviar HTML', (server) => server.setPageHtml(html));
  }

  async setMaxUploadBytes(bytes: number): Promise<void> {
    await this.ask(
      'Falha ao enviar teto de upload — usando fallback nativo',
      (server) => server.setMaxUploadBytes?.(bytes),
      log.warn,
    );
  }

  /** For a server that nobody uses: it outlives the logic that has started it. */
  async stopLeftOver(): Promise<void> {
    await this.ask('Falha ao parar um servidor sem uso', (server) => server.stop(), log.warn);
  }

  createNativeTransport(): UploadTransport {
    let isRunning = false;
    return {
      start: async () => {
        const { server } = this;
        if (!server) throw new Error('Servidor local indisponível nesta versão do app');
        const handle = await server.start().catch((error: unknown) => {
          // One that was only slow would run on behind a closed screen.
          void this.stopLeftOver();
          throw error;
        });
        isRunning = true;
        log.info('Servidor nativo iniciado', { ...handle });
        return handle;
      },
      stop: async () => {
        try {
          await this.server?.stop();
        } finally {
          isRunning = false;
        }
      },
      isRunning: () => isRunning,
    };
  }

  private get server(): Server | null {
    return this.services.find('LocalUploadServer');
  }

  private async ask(
    failureText: string,
    call: (server: Server) => Promise<void> | undefined,
    report = log.error,
  ): Promise<void> {
    const { server } = this;
    if (server) await guarded(report, failureText, () => call(server));
  }
}

export const localUploadTransport = new LocalUploadTransport();
