import type { NativeUpdateStatus } from '../../services/nativeUpdateService';

export type NativeUpdatePhase = 'downloading' | 'installing' | 'error' | 'hidden';

export function derivePhase({ error, isInstalling, isDownloading }: NativeUpdateStatus): NativeUpdatePhase {
  if (error) return 'error';
  if (isInstalling) return 'installing';
  return isDownloading ? 'downloading' : 'hidden';
}

export const PHASE_COPY = {
  downloading: { icon: '⬇️', title: 'Baixando atualização do app' },
  installing: { icon: '⚙️', title: 'Instalando atualização' },
  error: { icon: '⚠️', title: 'Falha na atualização do app' },
} as const;

const INSTALL_METHOD_COPY = {
  silent: 'A instalação é automática — o app reiniciará sozinho.',
  assisted: 'Confirme a instalação na tela que será exibida (use o controle).',
} as const;

export function subtitleOf(phase: NativeUpdatePhase, status: NativeUpdateStatus): string | null {
  if (phase === 'error') return status.error;
  if (phase === 'installing' && status.method) return INSTALL_METHOD_COPY[status.method];
  return status.targetVersion ? `Versão ${status.targetVersion}` : null;
}
