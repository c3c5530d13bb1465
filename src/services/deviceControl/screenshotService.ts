/** Pictures of what the screen shows, for the dashboard. */
import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import { asRecord, asText } from '../../lib/records';
import { device, type HttpRequest, type HttpTransport, type PixelCopyScreenshot } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { canRunFeature } from '../supervision/degradationPolicy';

const log = getLogger('screenshot-service');

const UPLOAD_TIMEOUT_MS = 60_000;
const REPORT_TIMEOUT_MS = 10_000;
const DEFAULT_QUALITY = 80;

export type ScreenshotResult =
  | { success: true; uri: string; format: string; timestamp: number }
  | { success: false; errorCode: string; errorMessage: string; timestamp: number };

export class ScreenshotService {
  constructor(
    private readonly camera: PixelCopyScreenshot | null = findCamera(),
    private readonly canRun = canRunFeature,
  ) {}

  get isAvailable(): boolean {
    return this.camera !== null;
  }

  /** A quality of at most 1 is a fraction. */
  async captureScreen({
    format = 'jpg',
    quality = DEFAULT_QUALITY,
  }: { format?: 'jpg'; quality?: number } = {}): Promise<ScreenshotResult> {
    if (!this.canRun('screenshot')) {
      return failed('NOT_AVAILABLE', 'Captura suprimida: app em modo degradado (safe mode)');
    }
    if (!this.camera) {
      log.warn('Módulo PixelCopy não disponível neste build');
      return failed(
        'NOT_AVAILABLE',
        'Módulo PixelCopy não disponível neste build. Necessário atualizar o app via Play Store.',
      );
    }
    try {
      const percent = quality <= 1 ? Math.round(quality * 100) : quality;
      const uri = await this.camera.captureScreen({ format, quality: percent });
      if (!uri) throw new Error('imagem vazia');
      return { success: true, uri, format, timestamp: Date.now() };
    } catch (error) {
      return failed('CAPTURE_FAILED', `PixelCopy falhou: ${errorText(error)}`);
    }
  }
}

function failed(errorCode: string, errorMessage: string): ScreenshotResult {
  return { success: false, errorCode, errorMessage, timestamp: Date.now() };
}

function findCamera(): PixelCopyScreenshot | null {
  const find = () => device.nativeServices.find('PixelCopyScreenshot');
  return guardedSync(log.warn, 'PixelCopyScreenshot falhou', find) ?? null;
}

export const screenshotService = new ScreenshotService();
export const isScreenshotAvailable = screenshotService.isAvailable;

export type UploadResult = { success: true; imageUrl?: string } | { success: false; error: string };

export async function uploadScreenshotToApi(
  tvId: string,
  requestId: string,
  image: string,
  format: string,
  token: string,
  apiBaseUrl: string,
  http: HttpTransport = device.http,
): Promise<UploadResult> {
  const form = new FormData();
  form.append('request_id', requestId);
  form.append('image_base64', image.slice(image.indexOf(',') + 1));
  form.append('format', format);
  try {
    const answer = await sendInTime(
      http,
      `${screenshotUrl(apiBaseUrl, tvId)}/upload-base64`,
      { method: 'POST', headers: { Authorization: `Bearer ${token}` }, body: form },
      UPLOAD_TIMEOUT_MS,
    );
    if (!answer.ok) {
      const text = await answer.text().catch(() => 'Unknown error');
      return { success: false, error: `HTTP ${answer.status}: ${text}` };
    }
    const imageUrl = asText(asRecord(await answer.json())['image_url']);
    return { success: true, ...(imageUrl && { imageUrl }) };
  } catch (error) {
    return { success: false, error: errorText(error) };
  }
}

export async function reportScreenshotError(
  tvId: string,
  requestId: string,
  errorCode: string,
  errorMessage: string,
  token: string,
  apiBaseUrl: string,
  http: HttpTransport = device.http,
): Promise<void> {
  try {
    const answer = await sendInTime(
      http,
      `${screenshotUrl(apiBaseUrl, tvId)}/report-error`,
      {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
        body: JSON.stringify({ requestId, errorCode, errorMessage }),
      },
      REPORT_TIMEOUT_MS,
    );
    if (answer.ok) log.info('Erro de screenshot reportado com sucesso', { requestId });
    else {
      log.error('Falha ao reportar erro de screenshot', { status: answer.status, body: await answer.text() });
    }
  } catch (error) {
    log.warn('Não foi possível reportar erro de screenshot', { error: errorText(error) });
  }
}

function screenshotUrl(apiBaseUrl: string, tvId: string): string {
  return `${apiBaseUrl}/api/tvs/${encodeURIComponent(tvId)}/screenshot`;
}

async function sendInTime(http: HttpTransport, url: string, request: HttpRequest, ms: number) {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), ms);
  try {
    return await http(url, { ...request, signal: abort.signal });
  } finally {
    clearTimeout(timer);
  }
}
