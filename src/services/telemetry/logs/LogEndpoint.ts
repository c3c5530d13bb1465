import { httpService, type HttpService } from '../../http/httpService';
import { deviceBindPersistence, type DeviceBindPersistence } from '../../identity/deviceBindPersistence';
import { tvIdPersistence, type TvIdPersistence } from '../../identity/tvIdPersistence';
import { screen, type Screen } from '../../screen';
import type { UploadedLog } from './LogUploadItem';

const PAIRED_PATH = '/api/metrics/tv/logs/batch';
const UNPAIRED_PATH = '/api/metrics/tv/unpaired/logs/batch';

/** Where the server takes log lines: from a screen with a login, or from one that only has a name so far. */
export class LogEndpoint {
  constructor(
    private readonly owner: Pick<Screen, 'token'> = screen,
    private readonly http: Pick<HttpService, 'postJson'> = httpService,
    private readonly ids: Pick<TvIdPersistence, 'getTvId'> = tvIdPersistence,
    private readonly binds: Pick<DeviceBindPersistence, 'getOrCreateDeviceBind'> = deviceBindPersistence,
  ) {}

  /** The server's reply; undefined when this screen has no name yet under which it could send. */
  upload(logs: readonly UploadedLog[], droppedCount: number): Promise<unknown> {
    const body = { logs, logs_dropped_count: droppedCount };
    return this.owner.token ? this.uploadPaired(body) : this.uploadUnpaired(body);
  }

  private uploadPaired(body: object): Promise<unknown> {
    return this.http.postJson(PAIRED_PATH, body);
  }

  private async uploadUnpaired(body: object): Promise<unknown> {
    const tvId = await this.ids.getTvId();
    if (!tvId) return undefined;
    const bind = await this.binds.getOrCreateDeviceBind();
    return this.http.postJson(
      UNPAIRED_PATH,
      { tv_id: tvId, device_bind: bind, ...body },
      { isAnonymous: true },
    );
  }
}
