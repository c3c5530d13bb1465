import type { Device, UpdateManifest } from '../../platform';
import { getManifestJsVersion } from './manifestFacts';

export interface RedundancyVerdict {
  redundant: boolean;
  reason: string;
}

/** An update that only repeats the logic of a new package costs a restart and changes nothing. */
export const isOtaRedundantWithEmbedded = (
  manifest: UpdateManifest | undefined,
  { updater, build }: Pick<Device, 'updater' | 'build'>,
): RedundancyVerdict =>
  evaluateOtaRedundancy({
    embeddedJsVersion: build.logicVersion,
    otaJsVersion: getManifestJsVersion(manifest),
    isEmbeddedLaunch: updater.isEmbeddedLaunch,
  });

export function evaluateOtaRedundancy({
  embeddedJsVersion,
  otaJsVersion,
  isEmbeddedLaunch,
}: {
  embeddedJsVersion: string | null;
  otaJsVersion: string | null;
  isEmbeddedLaunch: boolean;
}): RedundancyVerdict {
  if (!isEmbeddedLaunch) {
    return { redundant: false, reason: 'launch já é um OTA (não-embarcado) — guard não se aplica' };
  }
  const embedded = embeddedJsVersion?.trim() || null;
  const ota = otaJsVersion?.trim() || null;
  if (embedded === null || ota === null) {
    return {
      redundant: false,
      reason: `versão desconhecida (embedded=${embedded}, ota=${ota}) — não bloqueia`,
    };
  }
  if (embedded === ota) {
    return {
      redundant: true,
      reason: `OTA jsVersion ${ota} == bundle embarcado ${embedded} — reload redundante, pulando`,
    };
  }
  return { redundant: false, reason: `OTA jsVersion ${ota} ≠ embarcado ${embedded} — update legítimo` };
}
