import type { Device, UpdateManifest } from '../../platform';

export interface RedundancyVerdict {
  redundant: boolean;
  reason: string;
}

/** An update that only repeats the logic of a new package costs a restart and changes nothing. */
export function isOtaRedundantWithEmbedded(
  manifest: UpdateManifest | undefined,
  { updater, build }: Pick<Device, 'updater' | 'build'>,
): RedundancyVerdict {
  if (!updater.isEmbeddedLaunch) {
    return { redundant: false, reason: 'launch já é um OTA (não-embarcado) — guard não se aplica' };
  }
  const embedded = build.logicVersion?.trim() || null;
  const ota = manifest?.version?.trim() || null;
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
