import type { InstallCapabilities } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { resolveInstallMethod } from './eligibility';
import type { Installer } from './Installer';
import type { InstallReports } from './InstallReports';
import type { PackageDownload } from './PackageDownload';
import type { NativeUpdatePayload } from './payload';
import { classifyPendingOnBoot, type NativeUpdatePendingRecord, type PendingInstall } from './PendingInstall';

const log = getLogger('native-update');

/** Reports how the update ended that was in hand before. Gives it when it was interrupted and is to go on. */
export async function settleLastUpdate(
  installer: Installer,
  pending: PendingInstall,
  packages: PackageDownload,
  reports: InstallReports,
): Promise<NativeUpdatePayload | null> {
  const record = await pending.readPendingUpdate();
  await reportLastNativeInstallResult(installer, record?.payload ?? null, reports);
  if (!record) return null;

  const { payload, attempts } = record;
  const capabilities = await installer.getInstallCapabilities();
  const verdict = classifyPendingOnBoot(record, capabilities?.currentVersionCode ?? -1);
  if (verdict === 'resume') {
    log.info('Retomando update nativo interrompido', { versionCode: payload.versionCode, attempts });
    return payload;
  }
  if (verdict === 'quarantined' && wasLeftUnanswered(record, capabilities)) {
    log.warn('Ninguém confirmou o update nativo — a próxima oferta pergunta de novo', { attempts });
    await pending.forgive(record);
  } else if (verdict === 'quarantined' && !record.isReported) {
    log.error('Update nativo em QUARENTENA (circuit breaker aberto)', { attempts });
    reports.reportNativeUpdateStatus(
      'failed',
      payload,
      `quarantena: install falhou ${attempts}x (circuit breaker)`,
    );
    if (reports.isAllTold) await pending.markReported(record);
  }
  if (verdict === 'installed') {
    log.info('Update nativo CONCLUÍDO (confirmado no boot)');
    reports.reportNativeUpdateStatus('installed', payload);
    // Else the next start tells it: this one may end before the next connection.
    if (reports.isAllTold) await pending.clearPendingUpdate();
  }
  // A record that is only old stays: the same build may be offered again, and its failures count.
  await packages.discard();
  return null;
}

/** The system asks whoever is there, which in a shop is nobody for most of the time. That says nothing about the package. */
function wasLeftUnanswered(
  { payload, phase }: NativeUpdatePendingRecord,
  capabilities: InstallCapabilities | null,
): boolean {
  if (!capabilities || phase !== 'installing') return false;
  return resolveInstallMethod(payload.installMethod, capabilities.canSilentInstall) === 'assisted';
}

/** The installer answers after the process that asked it is gone. */
async function reportLastNativeInstallResult(
  installer: Installer,
  payload: NativeUpdatePayload | null,
  reports: InstallReports,
): Promise<void> {
  const result = await installer.takeLastResult();
  if (result?.isInstalled) reports.reportNativeUpdateStatus('installed', payload);
  else if (result) reports.reportNativeUpdateStatus('failed', payload, result.detail);
}
