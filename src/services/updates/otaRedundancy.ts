import { device, type BuildFacts, type UpdateManifest, type Updater } from '../../platform';

interface Versions {
  /** Of the logic in the installed package. */
  embeddedJsVersion: string | null;
  otaJsVersion: string | null;
  /** The package's own logic is what runs. */
  isEmbeddedLaunch: boolean;
}

export interface RedundancyVerdict {
  redundant: boolean;
  reason: string;
}

/** An update that only repeats the logic of a new package costs a restart and changes nothing. */
export function evaluateOtaRedundancy(versions: Versions): RedundancyVerdict {
  if (!versions.isEmbeddedLaunch) {
    return { redundant: false, reason: 'launch já é um OTA (não-embarcado) — guard não se aplica' };
  }
  const embedded = versions.embeddedJsVersion?.trim() || null;
  const ota = versions.otaJsVersion?.trim() || null;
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

export function isOtaRedundantWithEmbedded(
  manifest: UpdateManifest | null | undefined,
  updater: Pick<Updater, 'isEmbeddedLaunch'> = device.updater,
  build: Pick<BuildFacts, 'logicVersion'> = device.build,
): RedundancyVerdict {
  return evaluateOtaRedundancy({
    embeddedJsVersion: build.logicVersion,
    otaJsVersion: manifest?.version ?? null,
    isEmbeddedLaunch: updater.isEmbeddedLaunch,
  });
}
