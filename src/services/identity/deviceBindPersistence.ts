import { guardedSync } from '../../lib/guarded';
import { SingleFlight } from '../../lib/SingleFlight';
import { toHex } from '../../lib/toHex';
import { device, type RandomSource } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { StorageLayers } from '../persistence/storageLayers';
import type { StoragePlaces } from '../persistence/storagePlaces';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

const VALID_BIND = /^[0-9a-f]{32,128}$/i;
const BIND_BYTES = 32;

const log = getLogger('device-bind-persistence');

/**
 * A random value made once for each installation and sent beside the hardware's identifiers, which devices of one
 * make may share.
 */
export class DeviceBindPersistence {
  private readonly layers: StorageLayers;
  private readonly running = new SingleFlight<string | null>();
  /** Stays the same while the player runs, also when nothing could store it. */
  private bind: string | null = null;

  constructor(
    places?: StoragePlaces,
    private readonly random: RandomSource = device.random,
  ) {
    this.layers = new StorageLayers(
      {
        name: 'deviceBind',
        storageKey: ACCOUNT_KEYS.DEVICE_BIND,
        fileName: 'quenvaris-device-bind.txt',
        log,
      },
      places,
    );
  }

  /** Null only where there is no stored bind and the device has no secure random source to make one. */
  async getOrCreateDeviceBind(): Promise<string | null> {
    this.bind ??= await this.running.run(async () => (await this.readBind()) ?? this.createBind());
    return this.bind;
  }

  private async readBind(): Promise<string | null> {
    const reading = await this.layers.read();
    const binds = reading.copies.flatMap(({ text }) =>
      text !== null && VALID_BIND.test(text) ? [text] : [],
    );
    const [bind] = binds;
    if (bind === undefined) return null;
    if (binds.some((other) => other !== bind)) log.error('deviceBind.get.conflict');
    void this.layers.healMissing(reading, bind);
    return bind;
  }

  private async createBind(): Promise<string | null> {
    const bytes = guardedSync(log.error, 'deviceBind.create.no_random_source', () =>
      this.random.bytes(BIND_BYTES),
    );
    if (!bytes) return null;
    const bind = toHex(bytes);
    const taken = await this.layers.write(bind);
    const persistedLayers = Object.values(taken).filter(Boolean).length;
    if (persistedLayers > 0) {
      log.info('deviceBind.create.success', { ...taken, persistedLayers });
    } else {
      log.error('deviceBind.create.all_layers_failed');
    }
    return bind;
  }
}

export const deviceBindPersistence = new DeviceBindPersistence();
