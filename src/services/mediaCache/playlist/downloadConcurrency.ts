import type { Network } from '../../../platform';
import { getDeviceCapability } from '../../device/deviceCapability';
import { getLogger } from '../../logging/getLogger';

const log = getLogger('media-cache');

const CELLULAR_CAPS: Readonly<Record<string, number>> = { '5g': 3, '4g': 2 };

/** How many files may be on their way at once: as many as the line and the device's memory bear. */
export async function recommendedConcurrency(network: Pick<Network, 'read'>): Promise<number> {
  const networkCap = await networkConcurrencyCap(network);
  const { maxDownloadConcurrency: memoryCap, tier, totalMemoryBytes } = getDeviceCapability();
  if (memoryCap >= networkCap) return networkCap;
  log.info('Concorrência de download limitada por MEMÓRIA (anti-OOM)', {
    networkCap,
    memoryCap,
    tier,
    totalMemoryMB: totalMemoryBytes === null ? null : Math.round(totalMemoryBytes / 1024 ** 2),
  });
  return memoryCap;
}

async function networkConcurrencyCap(network: Pick<Network, 'read'>): Promise<number> {
  const reading = await network.read().catch(() => null);
  if (!reading?.isConnected) return 1;
  const { type, cellularGeneration = '' } = reading;
  if (type === 'wifi' || type === 'ethernet') return 5;
  return (type === 'cellular' && CELLULAR_CAPS[cellularGeneration]) || 1;
}
