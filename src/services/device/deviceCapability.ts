/** How much a device may be asked to do at once, by its memory. */
import { device } from '../../platform';

export type MemoryTier = 'critical' | 'low' | 'normal';

export interface DeviceCapability {
  totalMemoryBytes: number | null;
  tier: MemoryTier;
  maxDownloadConcurrency: number;
  allowPreload: boolean;
  /** The pause between two downloads. */
  downloadPacingMs: number;
  imageCachePolicy: 'disk' | 'memory-disk';
  releaseImageMemoryOnChange: boolean;
  videoMaxBufferBytes: number;
  videoForwardBufferSeconds: number;
  videoMinBufferForPlaybackSeconds: number;
  releaseDecoderBeforeVideoLoad: boolean;
}

export const CRITICAL_MEMORY_THRESHOLD_BYTES = 1024 ** 3;
export const LOW_MEMORY_THRESHOLD_BYTES = 1.2 * 1024 ** 3;

const SETTINGS: Readonly<Record<MemoryTier, Omit<DeviceCapability, 'totalMemoryBytes' | 'tier'>>> = {
  critical: {
    maxDownloadConcurrency: 1,
    allowPreload: false,
    downloadPacingMs: 1500,
    imageCachePolicy: 'disk',
    releaseImageMemoryOnChange: true,
    videoMaxBufferBytes: 3_000_000,
    videoForwardBufferSeconds: 8,
    videoMinBufferForPlaybackSeconds: 2,
    releaseDecoderBeforeVideoLoad: true,
  },
  low: {
    maxDownloadConcurrency: 2,
    allowPreload: false,
    downloadPacingMs: 600,
    imageCachePolicy: 'disk',
    releaseImageMemoryOnChange: true,
    videoMaxBufferBytes: 6_000_000,
    videoForwardBufferSeconds: 10,
    videoMinBufferForPlaybackSeconds: 2,
    releaseDecoderBeforeVideoLoad: false,
  },
  normal: {
    maxDownloadConcurrency: 5,
    allowPreload: true,
    downloadPacingMs: 0,
    imageCachePolicy: 'memory-disk',
    releaseImageMemoryOnChange: false,
    videoMaxBufferBytes: 10_000_000,
    videoForwardBufferSeconds: 20,
    videoMinBufferForPlaybackSeconds: 2,
    releaseDecoderBeforeVideoLoad: false,
  },
};

let ofThisDevice: DeviceCapability | undefined;

export function getDeviceCapability(): DeviceCapability {
  const { totalMemory } = device.hardware;
  ofThisDevice ??= capabilityForTier(classifyMemoryTier(totalMemory), totalMemory);
  return ofThisDevice;
}

/** A device that can't tell its memory is treated as a small one. */
export function classifyMemoryTier(totalMemory: number | null): MemoryTier {
  if (totalMemory === null || !(totalMemory > 0)) return 'low';
  if (totalMemory < CRITICAL_MEMORY_THRESHOLD_BYTES) return 'critical';
  return totalMemory < LOW_MEMORY_THRESHOLD_BYTES ? 'low' : 'normal';
}

/** @public For whoever needs no more than yes or no. */
export const isLowMemoryDevice = (): boolean => getDeviceCapability().tier !== 'normal';

export function capabilityForTier(tier: MemoryTier, totalMemory: number | null): DeviceCapability {
  return { totalMemoryBytes: totalMemory, tier, ...SETTINGS[tier] };
}
