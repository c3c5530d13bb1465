import { errorText } from '../../../../lib/errorText';
import { guarded } from '../../../../lib/guarded';
import { asRecord, asText, isRecord, type JsonObject } from '../../../../lib/records';
import { getLogger } from '../../../../services/logging/getLogger';
import { handleNativeUpdate } from '../../../../services/nativeUpdateService';
import { buildRadioStateReport, handleRadioConfigUpdate } from '../../../../services/radio/radioService';
import { systemEventBatcher } from '../../../../services/telemetry/systemEventBatcher';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import { useAudioStore } from '../../../audioStore';
import { useOrientationStore } from '../../../orientationStore';
import { sendToServer } from '../../sendToServer';
import type { TVStoreApi } from '../../state';
import { tvIdsMatch } from '../../tvIds';
import { alvoEhEstaTV } from './addressee';

const log = getLogger('tv-store');

/** Sound, orientation, lock and packages, as the dashboard sets them. */
export function createDeviceControlHandlers(store: TVStoreApi) {
  const { getState: get } = store;
  return {
    handleOrientationChangeRequest(message: IncomingMessage): void {
      if (!alvoEhEstaTV(store, message, 'orientation_change para outra TV - ignorando')) return;
      const { orientation } = asRecord(message.data);
      log.info('Solicitação de mudança de orientação', { orientation });
      void guarded(log.error, 'Erro ao processar mudança de orientação', () =>
        useOrientationStore.getState().handleWebSocketOrientationRequest(orientation),
      );
    },

    handleAudioControl(message: IncomingMessage): void {
      if (!alvoEhEstaTV(store, message, 'audio_control para outra TV - ignorando')) return;
      const payload = payloadOf(message);
      const action = asText(payload['action']);
      log.info('Controle de áudio recebido', { action, volume: payload['volume'] });
      useAudioStore.getState().handleAudioControlMessage(payload);
      if (action) systemEventBatcher.enqueue({ eventType: 'command_executed', detail: action });
    },

    async handleRadioConfigUpdate(message: IncomingMessage): Promise<void> {
      const payload = payloadOf(message);
      const named = asText(payload['tvId']) ?? asText(payload['tv_id']);
      if (named && !tvIdsMatch(named, get().tvId)) return;
      try {
        await guarded(log.warn, 'falha ao aplicar config de rádio', () => handleRadioConfigUpdate(payload));
        const report = await buildRadioStateReport();
        sendToServer(store, 'radio_state', { ...report, tvId: get().tvId });
      } catch (error) {
        log.warn('rádio indisponível neste device', { error: errorText(error) });
      }
    },

    handleScreenLockRequest(message: IncomingMessage): void {
      if (alvoEhEstaTV(store, message)) get().applyScreenLock(true);
    },

    handleScreenUnlockRequest(message: IncomingMessage): void {
      if (alvoEhEstaTV(store, message)) get().applyScreenLock(false);
    },

    handleNativeUpdateAvailable(message: IncomingMessage): void {
      log.info('native_update_available recebido');
      void guarded(log.error, 'Falha ao processar native_update_available', () =>
        handleNativeUpdate(message.data ?? message),
      );
    },
  };
}

/** Some of the server's services put the payload beside the type instead of into `data`. */
function payloadOf(message: IncomingMessage): JsonObject {
  return isRecord(message.data) ? message.data : message;
}
