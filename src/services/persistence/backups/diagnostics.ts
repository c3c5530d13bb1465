/** A report on the stored records, for support. */
import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../logging/getLogger';
import { MAX_BACKUPS } from '../persistenceConstants';
import type { AuthRecord, CompleteStateRecord } from '../records';
import { validateAuthData, validateMediaState, type ValidationResult } from '../recordValidation';
import type { PersistenceBackups } from './PersistenceBackups';

export interface PersistenceDiagnostics {
  /**
   * The worst finding so far: it rises during a run and is never lowered.
   */
  status: 'healthy' | 'warning' | 'critical';
  issues: string[];
  /**
   * May be filled while the status stays 'healthy', as happens when there are no backups.
   */
  recommendations: string[];
  /**
   * Both names are full storage keys, null when there are no backups.
   */
  backupInfo: { totalBackups: number; oldestBackup: string | null; newestBackup: string | null };
}

/**
 * The records come through functions that are called during the run, so the report shows what they
 * return at that moment.
 */
export interface DiagnosticsHost {
  backups: PersistenceBackups;
  getAuthToken: () => Promise<string | null>;
  getAuthData: () => Promise<AuthRecord | null>;
  getCompleteState: () => Promise<CompleteStateRecord | null>;
}

const log = getLogger('persistence-service');

/** Never rejects. */
export async function runDiagnostics(host: DiagnosticsHost): Promise<PersistenceDiagnostics> {
  // Made before the try block and filled in place, so findings gathered before a failure stay in
  // the report.
  const report: PersistenceDiagnostics = {
    status: 'healthy',
    issues: [],
    recommendations: [],
    backupInfo: { totalBackups: 0, oldestBackup: null, newestBackup: null },
  };
  try {
    const auth = await host.getAuthData();
    // Having no login is not a finding: the checks are skipped and the status stays as it is.
    if (auth) {
      addFindings(report, validateAuthData(auth), 'Dados de auth corrompidos', 'Avisos nos dados de auth');
    }
    const mediaState = (await host.getCompleteState())?.mediaState;
    if (mediaState) {
      addFindings(
        report,
        validateMediaState(mediaState),
        'Estado de mídia corrompido',
        'Avisos no estado de mídia',
      );
    }
    await addBackups(report, host.backups);
    const token = await host.getAuthToken();
    // Compared only when both tokens are there; one without the other is not reported. The status
    // is set directly, since 'critical' outranks whatever was found before.
    if (token && auth?.token && token !== auth.token) {
      report.status = 'critical';
      report.issues.push('Inconsistência entre token separado e dados de auth');
      report.recommendations.push('Execute sincronização dos dados');
    }
    log.info('Diagnóstico concluído', {
      status: report.status,
      issues: report.issues.length,
      backups: report.backupInfo.totalBackups,
    });
  } catch (error) {
    log.error('Erro durante diagnóstico', { error: errorText(error) });
    // The steps after the failing one are skipped. If reading the complete state rejects, for
    // example, login findings are kept but backupInfo still shows zero backups.
    report.status = 'critical';
    report.issues.push(`Erro durante diagnóstico: ${errorText(error)}`);
  }
  return report;
}

/**
 * Joins all errors into one issue and all warnings into another: two errors and one warning add
 * two issues, and the status ends as 'critical'.
 */
function addFindings(
  report: PersistenceDiagnostics,
  { errors, warnings }: ValidationResult,
  corrupt: string,
  doubtful: string,
): void {
  if (errors.length > 0) {
    report.status = 'critical';
    report.issues.push(`${corrupt}: ${errors.join(', ')}`);
  }
  if (warnings.length > 0) {
    warn(report);
    report.issues.push(`${doubtful}: ${warnings.join(', ')}`);
  }
}

async function addBackups(report: PersistenceDiagnostics, backups: PersistenceBackups): Promise<void> {
  // A rejection here is not caught; it passes to runDiagnostics, which turns it into an issue.
  const keys = await backups.keys();
  report.backupInfo = {
    totalBackups: keys.length,
    oldestBackup: keys[0] ?? null,
    newestBackup: keys.at(-1) ?? null,
  };
  if (keys.length === 0) {
    report.recommendations.push('Nenhum backup encontrado - considere criar backups manuais');
  } else if (keys.length > 3 * MAX_BACKUPS) {
    // The count spans all backup types, while MAX_BACKUPS is applied to each type separately.
    // Exactly three times the limit still passes: were it 5, 15 keys would be accepted and 16
    // would warn.
    warn(report);
    report.issues.push(`Muitos backups acumulados: ${keys.length}`);
    report.recommendations.push('Execute limpeza de backups antigos');
  }
}

function warn(report: PersistenceDiagnostics): void {
  // The condition keeps a later warning from lowering a 'critical' status.
  if (report.status === 'healthy') report.status = 'warning';
}
