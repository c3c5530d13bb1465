import { isReachableForDownload } from '../../services/updates/networkReachability';
import type { UpdateStatus } from '../../services/updates/updateStatus';

type UpdateHealth =
  'downloading' | 'pending' | 'available' | 'checking' | 'error' | 'offline' | 'stale' | 'up-to-date';

export interface UpdateHealthDescription {
  health: UpdateHealth;
  title: string;
  message: string;
  /** Left alone, the screen may stay without its newest logic. */
  needsAttention: boolean;
}

type Described = Pick<
  UpdateStatus,
  | 'isCheckingForUpdate'
  | 'isDownloading'
  | 'isUpdatePending'
  | 'isUpdateAvailable'
  | 'isOnline'
  | 'isInternetReachable'
  | 'updateError'
  | 'lastSuccessfulCheckAt'
  | 'currentVersion'
>;

/** After so long, nobody should trust that there is nothing newer. */
export const STALE_CHECK_THRESHOLD_MS = 10 * 60_000;

/** What a person should know first of the updates. */
export function describeUpdateState(status: Described, now = Date.now()): UpdateHealthDescription {
  const health = healthOf(status, now);
  return {
    health,
    title: TITLES[health],
    message: messageOf(health, status),
    needsAttention: NEEDING_ATTENTION.includes(health),
  };
}

function healthOf(status: Described, now: number): UpdateHealth {
  if (status.isDownloading) return 'downloading';
  if (status.isUpdatePending) return 'pending';
  if (status.isUpdateAvailable) return 'available';
  if (status.isCheckingForUpdate) return 'checking';
  if (status.updateError) return 'error';
  if (!isReachableForDownload(status)) return 'offline';
  const { lastSuccessfulCheckAt: last } = status;
  return last <= 0 || now - last > STALE_CHECK_THRESHOLD_MS ? 'stale' : 'up-to-date';
}

const NEEDING_ATTENTION: readonly UpdateHealth[] = ['available', 'error', 'offline', 'stale'];

const TITLES: Record<UpdateHealth, string> = {
  downloading: '🔄 Baixando atualização',
  pending: '🔄 Atualização baixada',
  available: '🔄 Atualização disponível',
  checking: '🔄 Verificando atualizações',
  error: '⚠️ Verificação falhou',
  offline: '⚠️ Sem conexão',
  stale: '⚠️ Verificação pendente',
  'up-to-date': '✅ Sistema atualizado',
};

function messageOf(health: UpdateHealth, { updateError, currentVersion }: Described): string {
  switch (health) {
    case 'downloading':
      return 'Baixando a nova versão…';
    case 'pending':
      return 'Atualização baixada — será aplicada automaticamente em instantes.';
    case 'available':
      return 'Nova versão disponível para download.';
    case 'checking':
      return 'Verificando se há nova versão…';
    case 'error':
      return `Não foi possível verificar atualizações (${updateError?.replace(/\.$/, '')}). Estado da versão desconhecido.`;
    case 'offline':
      return 'Sem internet — não é possível verificar se há atualização. A versão exibida pode não ser a mais recente.';
    case 'stale':
      return 'Conectado, mas sem confirmação recente do servidor de updates. Aguardando próxima verificação.';
    case 'up-to-date':
      return `Você está na versão mais recente (v${currentVersion}).`;
  }
}
