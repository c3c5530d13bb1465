import { EVENT } from '../../../constants/events';
import { guarded, guardedSync } from '../../../lib/guarded';
import { asRecord, asText } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import { handleNativeUpdate } from '../../../services/nativeUpdateService';
import { handleRadioConfigUpdate, sendRadioState } from '../../../services/radio/radioService';
import { systemEventBatcher } from '../../../services/telemetry/systemEventBatcher';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { useAudioStore } from '../../audioStore';
import { useOrientationStore } from '../../orientationStore';
import type { TVStoreApi } from '../state';
import { type HandlerTable, payloadOf } from './handlerTable';

const log = getLogger('tv-store');

/** Sound, orientation, lock and packages, as the dashboard sets them. */
export function createDeviceControlHandlers(store: TVStoreApi): HandlerTable {
  const { getState: get } = store;
  return {
    [EVENT.ORIENTATION_CHANGE_REQUEST](message: IncomingMessage) {
      const { orientation } = asRecord(message.data);
      log.info('Solicitação de mudança de orientação', { orientation });
      void guarded(log.error, 'Erro ao processar mudança de orientação', () =>
        useOrientationStore.getState().handleWebSocketOrientationRequest(orientation),
      );
    },

    [EVENT.AUDIO_CONTROL](message: IncomingMessage) {
      const payload = payloadOf(message);
      const action = asText(payload['action']);
      log.info('Controle de áudio recebido', { action, volume: payload['volume'] });
      useAudioStore.getState().handleAudioControlMessage(payload);
      if (action) systemEventBatcher.enqueue({ eventType: 'command_executed', detail: action });
    },

    async [EVENT.RADIO_CONFIG_UPDATE](message: IncomingMessage) {
      const payload = payloadOf(message);
      await guarded(log.warn, 'falha ao aplicar config de rádio', () => handleRadioConfigUpdate(payload));
      guardedSync(log.warn, 'rádio indisponível neste device', sendRadioState);
    },

    [EVENT.SCREEN_LOCK_REQUEST]: () => get().applyScreenLock(true),
    [EVENT.SCREEN_UNLOCK_REQUEST]: () => get().applyScreenLock(false),

    [EVENT.NATIVE_UPDATE_AVAILABLE](message: IncomingMessage) {
      log.info('native_update_available recebido');
      void guarded(log.error, 'Falha ao processar native_update_available', () =>
        handleNativeUpdate(message.data ?? message),
      );
    },
  };
}
