import { EVENT } from '../../../constants/events';
import { API_CONFIG } from '../../../constants/apiConfig';
import { errorText } from '../../../lib/errorText';
import { asRecord, asText } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import {
  isScreenshotAvailable,
  reportScreenshotError,
  screenshotService,
  uploadScreenshotToApi,
} from '../../../services/deviceControl/screenshotService';
import { pause } from '../../../services/pause';
import { extractMessageTvId } from '../../../services/websocket/frames/incomingFrame';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import type { TVStoreApi } from '../state';
import type { HandlerTable } from './handlerTable';

const log = getLogger('tv-store');

const PICTURE = { format: 'jpg', quality: 0.8 } as const;
const RETRY_DELAY_MS = 500;
/** A screen that is just changing its picture can fail once. */
const WORTH_A_RETRY = ['CAPTURE_FAILED', 'CAPTURE_ERROR', 'PIXEL_COPY_ERROR', 'CANVAS_FALLBACK_FAILED'];

/** Takes a picture of the screen for the dashboard. It travels over HTTP: it is too large for the socket. */
export function createScreenshotHandler(store: TVStoreApi): HandlerTable {
  const { getState: get } = store;
  return {
    async [EVENT.SCREENSHOT_REQUEST](message: IncomingMessage) {
      const { tvId, token } = get();
      const requestId = asText(asRecord(message.data)['requestId']);
      log.info('Screenshot request recebido', { requestId, tvId });
      const report = (code: string, text: string) => {
        if (tvId && token && requestId) {
          void reportScreenshotError(tvId, requestId, code, text, token, API_CONFIG.apiBaseUrl);
        }
      };

      if (!isScreenshotAvailable) {
        log.warn('Screenshot não disponível neste build - módulo PixelCopy nativo ausente');
        report('NOT_AVAILABLE', 'PixelCopy module not available in this build');
        return;
      }
      if (!tvId || !token || !requestId) {
        log.warn('Contexto insuficiente para screenshot', {
          missing: [!tvId && 'tvId', !token && 'token', !requestId && 'requestId'].filter(Boolean),
        });
        return;
      }
      try {
        const picture = await capture();
        if (!picture.success) {
          log.error('Falha ao capturar screenshot', {
            code: picture.errorCode,
            text: picture.errorMessage,
          });
          report(picture.errorCode, picture.errorMessage);
          return;
        }
        const named = extractMessageTvId(asRecord(message.data));
        log.info('Enviando screenshot para API...', {
          idSource: named ? 'message' : 'local',
          length: picture.uri.length,
        });
        const upload = await uploadScreenshotToApi(
          named ?? tvId,
          requestId,
          picture.uri,
          PICTURE.format,
          token,
          API_CONFIG.apiBaseUrl,
        );
        if (upload.success)
          log.info('Screenshot enviado com sucesso', { url: upload.imageUrl?.slice(0, 50) });
        else log.error('Falha no upload do screenshot', { error: upload.error });
      } catch (error) {
        log.error('Erro ao processar screenshot request', { error: errorText(error) });
      }
    },
  };
}

async function capture() {
  const first = await screenshotService.captureScreen(PICTURE);
  if (first.success || !WORTH_A_RETRY.includes(first.errorCode)) return first;
  log.warn('Captura falhou, tentando retry após delay', { code: first.errorCode, delayMs: RETRY_DELAY_MS });
  await pause(RETRY_DELAY_MS);
  return screenshotService.captureScreen(PICTURE);
}
