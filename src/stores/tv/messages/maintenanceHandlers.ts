import * as v from 'valibot';

import { EVENT } from '../../../constants/events';
import { asRecord, asText } from '../../../lib/records';
import { schemaIssues } from '../../../lib/schemaIssues';
import { withoutAbsent } from '../../../lib/withoutAbsent';
import { getLogger } from '../../../services/logging/getLogger';
import {
  enterMaintenanceMode,
  exitMaintenanceMode,
  isMaintenanceModeActive,
  MaintenanceModeRequestSchema,
} from '../../../services/deviceControl/maintenanceMode';
import { executeRemoteAdbRequest } from '../../../services/deviceControl/remoteAdb';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { sendToServer } from '../sendToServer';
import type { TVStoreApi } from '../state';
import type { HandlerTable } from './handlerTable';

const log = getLogger('tv-store');

/** The maintenance window, and the shell commands that only run while it is open. */
export function createMaintenanceHandlers(store: TVStoreApi): HandlerTable {
  const { getState: get } = store;
  return {
    async [EVENT.TV_OP_REQUEST](message: IncomingMessage) {
      const requestId = asText(asRecord(message.data)['requestId']) ?? 'unknown';
      log.info('tv_op_request recebido', { requestId, tvId: get().tvId });
      // Work in progress keeps the window open; it never opens a closed one.
      if (isMaintenanceModeActive()) enterMaintenanceMode({ source: 'adb_auto', reason: 'tv_op_request' });
      const result = await executeRemoteAdbRequest(message.data);

      const { success, exitCode } = result;
      if (sendToServer(store, EVENT.TV_OP_RESULT, { ...result, tvId: get().tvId })) {
        log.info('tv_op_result enviado', { requestId, success, exitCode });
      } else {
        log.warn('tv_op_result não enviado: WebSocket indisponível', { requestId });
      }
    },

    [EVENT.TV_MAINTENANCE_MODE](message: IncomingMessage) {
      const request = v.safeParse(MaintenanceModeRequestSchema, message.data ?? {});
      if (!request.success) {
        log.warn('tv_maintenance_mode payload inválido - ignorando', {
          issues: schemaIssues(request.issues),
        });
        return;
      }
      const { enabled, durationMs } = request.output;
      const reason = request.output.reason ?? 'server_request';
      if (enabled) {
        log.info('tv_maintenance_mode: ATIVANDO manutenção', { durationMs, reason });
        enterMaintenanceMode({ source: 'server', reason, ...withoutAbsent({ durationMs }) });
      } else {
        log.info('tv_maintenance_mode: DESATIVANDO manutenção', { reason });
        exitMaintenanceMode(reason);
      }
    },
  };
}
