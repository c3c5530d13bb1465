import type { NativeUpdatePayload, InstallMethod } from './payload';

const UNIVERSAL_ABI = 'universal';

export interface InstalledPackage {
  /** -1 when unknown. */
  versionCode: number;
  signatureSha256: string | null;
  supportedAbis: readonly string[];
}

export interface Eligibility {
  eligible: boolean;
  reason: string | null;
}

const refuse = (reason: string): Eligibility => ({ eligible: false, reason });

/** Whether the offered package fits this device, and comes from where packages may come from. */
export function evaluateEligibility(payload: NativeUpdatePayload, installed: InstalledPackage): Eligibility {
  const { versionCode, signatureSha256, abi, url } = payload;
  if (installed.versionCode >= 0 && versionCode <= installed.versionCode) {
    return refuse(`versionCode ${versionCode} <= atual ${installed.versionCode} (downgrade)`);
  }
  if (!installed.signatureSha256) return refuse('assinatura instalada indisponível');
  if (signatureSha256 && signatureSha256.toLowerCase() !== installed.signatureSha256.toLowerCase()) {
    return refuse('signatureHash diverge (build de outra cadeia de assinatura)');
  }
  if (abi !== UNIVERSAL_ABI && !installed.supportedAbis.includes(abi)) {
    return refuse(`ABI ${abi} incompatível com o device`);
  }
  if (!url.toLowerCase().startsWith('https://')) return refuse('endereço do pacote sem https');
  return { eligible: true, reason: null };
}

export const resolveInstallMethod = (
  requested: NativeUpdatePayload['installMethod'],
  canSilentInstall: boolean,
): InstallMethod => (requested !== 'assisted' && canSilentInstall ? 'silent' : 'assisted');
