import * as v from 'valibot';

import { errorText } from '../lib/errorText';
import { guarded } from '../lib/guarded';
import { asRecord } from '../lib/records';
import { SingleFlight } from '../lib/SingleFlight';
import { device, type KeyValueStore } from '../platform';
import { httpService, type HttpService } from './http/httpService';
import { getLogger } from './logging/getLogger';
import { ACCOUNT_KEYS } from './persistence/storedKeys';
import { PersistentQueueCore } from './queue/PersistentQueueCore';
import { screen, type Screen } from './screen';
import { collectSnapshot, type DeviceSnapshot } from './telemetry/device/deviceSnapshot';

const INTERVAL_MS = 120_000;
const HALF_HOUR_MS = 1_800_000;

const DeviceSnapshotItemSchema = v.object({
  id: v.string(),
  createdAt: v.string(),
  snapshot: v.record(v.string(), v.unknown()),
});
type DeviceSnapshotItem = v.InferOutput<typeof DeviceSnapshotItemSchema>;

const log = getLogger('device-telemetry');

/** Reports the device's state every two minutes. Only the newest snapshot matters: it replaces one that still waits. */
export class DeviceTelemetryService {
  private timer: ReturnType<typeof setInterval> | null = null;
  private readonly sending = new SingleFlight<void>();
  private readonly queue: PersistentQueueCore<DeviceSnapshotItem>;

  constructor(
    private readonly collect: () => Promise<DeviceSnapshot> = collectSnapshot,
    private readonly owner: Pick<Screen, 'token'> = screen,
    private readonly http: Pick<HttpService, 'postJson'> = httpService,
    storage: KeyValueStore = device.storage,
  ) {
    this.queue = new PersistentQueueCore<DeviceSnapshotItem>(
      {
        storageKey: ACCOUNT_KEYS.DEVICE_TELEMETRY_QUEUE,
        itemSchema: DeviceSnapshotItemSchema,
        maxSize: 1,
        ttlMs: HALF_HOUR_MS,
        loggerName: 'device-telemetry',
        keyOf: () => 'snapshot',
      },
      storage,
    );
  }

  /** Called at every connection; the first call sets it going. */
  async start(): Promise<void> {
    await this.queue.initialize();
    if (this.timer) return;
    this.timer = setInterval(() => void this.collectAndSend(), INTERVAL_MS);
    void this.collectAndSend();
    log.info('Device telemetry started', { intervalMs: INTERVAL_MS });
  }

  stop(): void {
    if (this.timer) clearInterval(this.timer);
    this.timer = null;
    log.info('Device telemetry stopped');
  }

  async clear(): Promise<void> {
    await this.queue.clear();
  }

  async collectAndSend(): Promise<void> {
    await guarded(log.warn, 'collectAndSend failed', async () => {
      const snapshot = { ...(await this.collect()) };
      const id = PersistentQueueCore.generateId();
      await this.queue.add({ id, createdAt: new Date().toISOString(), snapshot }, 'coalesce');
      await this.send();
    });
  }

  /** What fails waits for the next snapshot, which takes its place. */
  send(): Promise<void> {
    return this.sending.run(async () => {
      const [item] = this.queue.takeFront(1);
      if (!item) return;
      if (!this.owner.token) {
        log.debug('Token ausente — adiando snapshot');
        return;
      }
      try {
        await this.post(item.snapshot);
        // A newer one that came meanwhile has another id, and stays.
        await this.queue.removeWhere(({ id }) => id === item.id);
        log.debug('Snapshot enviado');
      } catch (error) {
        log.warn('Falha ao enviar snapshot — mantido na fila', { error: errorText(error) });
      }
    });
  }

  private async post(snapshot: DeviceSnapshotItem['snapshot']): Promise<void> {
    const reply = await this.http.postJson('/api/metrics/device/snapshot', snapshot);
    if (asRecord(reply)['success'] !== true) throw new Error(`Resposta inesperada: ${JSON.stringify(reply)}`);
  }
}

export const deviceTelemetryService = new DeviceTelemetryService();
