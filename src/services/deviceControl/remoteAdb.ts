/** Shell commands of the support staff, which run only while a maintenance window is open. */
import * as v from 'valibot';

import { errorText } from '../../lib/errorText';
import { guarded, guardedSync } from '../../lib/guarded';
import { asRecord, asText } from '../../lib/records';
import { schemaIssues } from '../../lib/schemaIssues';
import { uptimeMs } from '../../lib/Stopwatch';
import { device, type NativeServices } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { isMaintenanceModeActive } from './maintenanceMode';

const log = getLogger('remote-adb');

export const ADB_SHELL_ALLOWLIST: readonly string[] = [
  'cat',
  'cmd',
  'df',
  'dumpsys',
  'getprop',
  'ip',
  'logcat',
  'ping',
  'pm',
  'ps',
  'reboot',
  'settings',
  'top',
  'uptime',
  'wm',
];

export const DEFAULT_ADB_TIMEOUT_MS = 15_000;
export const MAX_ADB_TIMEOUT_MS = 120_000;

export const RemoteAdbRequestSchema = v.object({
  requestId: v.pipe(v.string(), v.minLength(1), v.maxLength(128)),
  command: v.pipe(v.string(), v.minLength(1), v.maxLength(4096)),
  mode: v.nullish(v.picklist(['allowlist', 'raw']), 'allowlist'),
  timeoutMs: v.nullish(
    v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(MAX_ADB_TIMEOUT_MS)),
    DEFAULT_ADB_TIMEOUT_MS,
  ),
});

export interface RemoteAdbResult {
  requestId: string;
  success: boolean;
  output: string;
  /** -1 when the command didn't run. */
  exitCode: number;
  error?: string;
  mode: 'allowlist' | 'raw';
  durationMs: number;
}

/** Where a television keeps the programs that its maker has installed, and nobody else can put one. */
const PROGRAM_FOLDERS = ['', '/system/bin/', '/system/xbin/', '/vendor/bin/'];

interface Gate {
  isMaintenanceActive: () => boolean;
  nativeServices: NativeServices;
}

const realGate: Gate = {
  isMaintenanceActive: isMaintenanceModeActive,
  nativeServices: device.nativeServices,
};

/** The program that a command starts, without its folder. */
export function extractBaseCommand(command: string): string {
  return firstWord(command).split('/').pop() ?? '';
}

/**
 * One program of the list and nothing else: a second command behind a ";" would be anybody's guess, and so would a
 * variable that is set before the program's name.
 */
export function isCommandAllowlisted(command: string): boolean {
  const program = extractBaseCommand(command);
  const isInstalled = PROGRAM_FOLDERS.some((folder) => firstWord(command) === folder + program);
  return isInstalled && ADB_SHELL_ALLOWLIST.includes(program) && !/[;&|<>`$()\r\n]/.test(command);
}

const firstWord = (command: string) => command.trim().split(/\s/)[0] ?? '';

/** @public For a technician with a debugger. */
export const isRemoteAdbAvailable = ({ nativeServices }: Pick<Gate, 'nativeServices'> = realGate): boolean =>
  Boolean(findShell(nativeServices));

/**
 * Questions about the shell itself, through the same gate. Null when that is closed, or the shell doesn't answer.
 * @public
 */
export const getRemoteAdbStatus = probe('getStatus');
/** @public */
export const getRemoteAdbModuleVersion = probe('getVersion');
/** @public */
export const getRemoteAdbPublicKey = probe('getPublicKey');
/** @public */
export const ensureRemoteAdbAuthorized = probe('ensureAuthorized');

function probe(question: 'getStatus' | 'getVersion' | 'getPublicKey' | 'ensureAuthorized') {
  return async (gate: Gate = realGate): Promise<unknown> => {
    const shell = gate.isMaintenanceActive() ? findShell(gate.nativeServices) : null;
    return (await guarded(log.warn, 'RemoteAdbModule falhou', () => shell?.[question]?.())) ?? null;
  };
}

/** Refusals and failures are results like any other: somebody at the dashboard waits for them. */
export async function executeRemoteAdbRequest(
  data: unknown,
  gate: Gate = realGate,
): Promise<RemoteAdbResult> {
  const startedAt = uptimeMs();
  const durationMs = () => Math.round(uptimeMs() - startedAt);
  const parsed = v.safeParse(RemoteAdbRequestSchema, data);
  if (!parsed.success) {
    log.warn('Request inválido', { issues: schemaIssues(parsed.issues) });
    const requestId = asText(asRecord(data)['requestId']) ?? 'unknown';
    return refusal({ requestId, mode: 'allowlist' }, 'invalid_request');
  }
  const request = parsed.output;
  const { requestId, command, mode, timeoutMs } = request;

  const isOpen = gate.isMaintenanceActive();
  const shell = isOpen && findShell(gate.nativeServices);
  if (!shell) {
    const reason = isOpen ? 'native_module_unavailable' : 'maintenance_inactive';
    log.info('Request recusado pelo gate ADB', { requestId, reason });
    return refusal(request, reason);
  }
  if (mode === 'allowlist' && !isCommandAllowlisted(command)) {
    log.warn('Comando rejeitado pela allow-list local', { requestId, command: command.slice(0, 80) });
    return refusal(request, 'command_not_allowlisted');
  }
  try {
    const { success, error, ...answer } = await shell.execShell(command, timeoutMs);
    const output = answer.output ?? '';
    const exitCode = answer.exitCode ?? -1;
    log.info('Comando executado', { requestId, mode, exitCode, outputBytes: output.length });
    const result = { requestId, success, output, exitCode, mode, durationMs: durationMs() };
    return success ? result : { ...result, error: error ?? 'shell_error' };
  } catch (error) {
    log.warn('execShell lançou', { requestId, error: errorText(error) });
    return refusal(request, `exec_failed:${errorText(error)}`);
  }

  function refusal(
    { requestId, mode }: Pick<RemoteAdbResult, 'requestId' | 'mode'>,
    error: string,
  ): RemoteAdbResult {
    return { requestId, success: false, output: '', exitCode: -1, error, mode, durationMs: durationMs() };
  }
}

function findShell(nativeServices: NativeServices) {
  return guardedSync(log.warn, 'RemoteAdbModule falhou', () => nativeServices.find('RemoteAdbModule'));
}
