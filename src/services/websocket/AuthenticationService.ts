import { EVENT } from '../../constants/events';
import { guardedSync } from '../../lib/guarded';
import { uptimeMs } from '../../lib/Stopwatch';
import { tvIdentityManager } from '../identity/tvIdentityManager';
import { getLogger } from '../logging/getLogger';
import type { SocketEnvelope } from './socketTypes';

const log = getLogger('authentication');

const ANSWER_DELAY_MS = 50;
const HEARTBEAT_DEBOUNCE_MS = 200;

/** As much of the socket service as its companion needs. */
export interface AuthenticationSocket {
  sendMessage?(envelope: SocketEnvelope): boolean;
  isConnectedWs(): boolean;
}

export interface TokenResponse {
  token_type?: string;
  expires_in?: number;
  access_token?: string;
  refresh_token?: string;
}

/** Registers the screen with the server, and answers heartbeats on the socket's behalf. */
export class AuthenticationService {
  private wsService: AuthenticationSocket | null;
  private heartbeatTimeout: ReturnType<typeof setTimeout> | undefined;
  /** In uptime. */
  private lastHeartbeatResponse = -Infinity;

  constructor(wsService: AuthenticationSocket) {
    this.wsService = wsService;
  }

  cleanup(): void {
    log.debug('AuthenticationService cleanup started');
    clearTimeout(this.heartbeatTimeout);
    this.wsService = null;
    this.lastHeartbeatResponse = -Infinity;
    log.debug('AuthenticationService cleanup completed');
  }

  isReady(): boolean {
    return this.wsService?.sendMessage !== undefined && this.wsService.isConnectedWs();
  }

  async registerTV(deviceInfo: unknown): Promise<{ tvId: string }> {
    const tvId = await tvIdentityManager.getOrCreate();
    if (!tvId) {
      log.error('TV ID gerado está vazio');
      throw new Error('TV ID gerado não é uma string válida');
    }
    log.info('Registrando TV no backend - código será gerado pelo servidor');
    if (!this.wsService) {
      log.warn('WebSocket service não disponível para registrar TV');
      return { tvId };
    }
    this.wsService.sendMessage?.({
      type: EVENT.TV_REGISTER,
      data: { tv_id: tvId, device_info: deviceInfo },
      timestamp: new Date().toISOString(),
    });
    log.info('TV_REGISTER enviado com sucesso');
    return { tvId };
  }

  /** Of several calls in quick succession only the last is answered. */
  respondToHeartbeat(connectionId?: string): void {
    if (!this.canSend()) return;
    const askedAt = uptimeMs();
    if (askedAt - this.lastHeartbeatResponse < HEARTBEAT_DEBOUNCE_MS) {
      log.debug('Heartbeat response ignorado (debounce)');
      return;
    }
    clearTimeout(this.heartbeatTimeout);
    this.heartbeatTimeout = setTimeout(() => {
      this.lastHeartbeatResponse = askedAt;
      guardedSync(log.error, 'Erro ao enviar heartbeat response', () =>
        this.sendHeartbeatResponse(connectionId),
      );
    }, ANSWER_DELAY_MS);
  }

  updateWebSocketService(wsService: AuthenticationSocket): void {
    clearTimeout(this.heartbeatTimeout);
    this.wsService = wsService;
    log.info('WebSocket service atualizado no AuthenticationService');
  }

  updateTokens({ token_type, expires_in, access_token, refresh_token }: TokenResponse): void {
    log.info('Tokens atualizados', {
      type: token_type,
      expiresIn: expires_in,
      hasAccess: Boolean(access_token),
      hasRefresh: Boolean(refresh_token),
    });
  }

  private sendHeartbeatResponse(connectionId: string | undefined): void {
    if (!this.canSend()) return;
    if (!this.isReady()) {
      log.warn('Conexão WebSocket não está ativa para enviar heartbeat response');
      return;
    }
    const now = new Date().toISOString();
    this.wsService?.sendMessage?.({
      type: EVENT.HEARTBEAT_RESPONSE,
      timestamp: now,
      ...(connectionId && { connection_id: connectionId }),
      data: { status: 'alive', client_time: now },
    });
  }

  private canSend(): boolean {
    if (!this.wsService) {
      log.warn('Tentativa de responder heartbeat sem WebSocket service ativo');
      return false;
    }
    if (!this.wsService.sendMessage) {
      log.error('WebSocket service não possui método sendMessage válido');
      return false;
    }
    return true;
  }
}
