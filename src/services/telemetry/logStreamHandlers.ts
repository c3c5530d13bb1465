import * as v from 'valibot';

import { EVENT } from '../../constants/events';
import { asRecord, asText, isRecord } from '../../lib/records';
import { getLogger } from '../logging/getLogger';
import { LogBufferService, type LogStreamFilters } from '../logBuffer';
import { screen, type Screen } from '../screen';
import type { IncomingMessage } from '../websocket/socketTypes';

const log = getLogger('log-stream');

const FiltersSchema = v.object({
  levels: v.nullish(v.array(v.string())),
  tags: v.nullish(v.array(v.string())),
  since: v.nullish(v.string()),
});

/** The live log sessions that an operator opens on the dashboard. The log buffer holds the one that is open. */
export function createLogStreamHandlers(
  owner: Pick<Screen, 'isConnected' | 'send'> = screen,
  buffer: LogBufferService = LogBufferService.getInstance(),
) {
  return {
    [EVENT.LOG_STREAM_START]({ data: payload }: IncomingMessage): void {
      const data = asRecord(payload);
      const sessionId = asText(data['sessionId']);
      const adminConnectionId = asText(data['adminConnectionId']);
      const includeBuffer = data['includeBuffer'] !== false;
      log.debug('log_stream_start.received', presence(payload));
      if (!sessionId) {
        log.warn('log_stream_start.missing_session_id', { payload: Object.keys(data) });
        return;
      }
      if (!adminConnectionId) {
        log.warn('log_stream_start.missing_admin_connection_id', { sessionId });
        return;
      }
      const filters = readFilters(data['filters']);
      log.info('log_stream_start.processing', {
        sessionId,
        adminConnectionId,
        includeBuffer,
        hasFilters: Boolean(filters),
        filterLevels: filters?.levels,
        filterTagsCount: filters?.tags?.length ?? 0,
      });
      buffer.setWebSocketService({
        // The socket logs every frame that it refuses. With the network gone, those lines would soon fill half of the
        // buffer and push out what tells why.
        sendMessage: ({ type, data }) => owner.isConnected && owner.send(type, data),
      });
      buffer.startStreaming(sessionId, adminConnectionId, filters);
      log.debug('log_stream_start.buffer_configured', { sessionId });
      const isSent = owner.send(EVENT.TV_LOG_STREAM_STARTED, {
        session_id: sessionId,
        admin_connection_id: adminConnectionId,
      });
      log.debug('log_stream_start.confirmation_sent', { isSent });
      if (includeBuffer) {
        log.debug('log_stream_start.sending_buffer', { bufferEntryCount: buffer.getStats().entryCount });
        buffer.sendBufferedLogs();
      }
      log.info('log_stream_start.completed', { sessionId, adminConnectionId, includeBuffer });
    },

    [EVENT.LOG_STREAM_STOP]({ data: payload }: IncomingMessage): void {
      const data = asRecord(payload);
      const sessionId = asText(data['sessionId']);
      const requestedAdminConnectionId = asText(data['adminConnectionId']);
      log.debug('log_stream_stop.received', { ...presence(payload), hasReason: Boolean(data['reason']) });
      if (!sessionId) {
        log.warn('log_stream_stop.missing_session_id');
        return;
      }
      const currentSessionId = buffer.getSessionId();
      if (currentSessionId !== sessionId) {
        log.warn('log_stream_stop.session_mismatch', { requestedSessionId: sessionId, currentSessionId });
        return;
      }
      const adminConnectionId = buffer.getAdminConnectionId();
      const { entryCount, isStreaming } = buffer.getStats();
      if (
        requestedAdminConnectionId &&
        adminConnectionId &&
        requestedAdminConnectionId !== adminConnectionId
      ) {
        log.warn('log_stream_stop.admin_connection_mismatch', {
          requestedAdminConnectionId,
          currentAdminConnectionId: adminConnectionId,
          sessionId,
        });
        return;
      }
      const reason = asText(data['reason']) ?? 'admin_requested';
      log.info('log_stream_stop.processing', {
        sessionId,
        adminConnectionId,
        bufferEntryCount: entryCount,
        isCurrentlyStreaming: isStreaming,
        reason,
      });
      buffer.stopStreaming();
      log.debug('log_stream_stop.buffer_stopped', { sessionId });
      confirmStop(sessionId, adminConnectionId);
      log.info('log_stream_stop.completed', { sessionId, adminConnectionId, reason });
    },

    /** The server's own side of the session has failed. */
    [EVENT.LOG_STREAM_ERROR]({ data: payload }: IncomingMessage): void {
      const { error, action, sessionId, message } = asRecord(payload);
      log.warn('log_stream_error.received', { hasPayload: isRecord(payload), error, action, sessionId });
      if (!isRecord(payload)) {
        log.warn('log_stream_error.no_payload');
        return;
      }
      if (action !== 'stop_streaming') return;
      const currentSessionId = buffer.getSessionId();
      log.info('log_stream_error.stopping_due_to_error', { sessionId, currentSessionId, error, message });
      if (currentSessionId && currentSessionId !== sessionId) {
        log.warn('log_stream_error.session_mismatch', { receivedSessionId: sessionId, currentSessionId });
        return;
      }
      buffer.stopStreaming();
      log.info('log_stream_error.streaming_stopped', { sessionId, reason: error });
    },
  };

  function confirmStop(sessionId: string, adminConnectionId: string | null): void {
    if (!adminConnectionId) {
      log.warn('log_stream_stop.cannot_send_confirmation', { sessionId });
      return;
    }
    const isSent = owner.send(EVENT.TV_LOG_STREAM_STOPPED, {
      session_id: sessionId,
      admin_connection_id: adminConnectionId,
    });
    log.debug('log_stream_stop.confirmation_sent', { isSent });
  }
}

function presence(payload: unknown) {
  const data = asRecord(payload);
  return {
    hasPayload: isRecord(payload),
    hasSessionId: Boolean(data['sessionId']),
    hasAdminConnectionId: Boolean(data['adminConnectionId']),
  };
}

/** Filters of another shape count as none: a log too long helps more than none at all. */
function readFilters(value: unknown): LogStreamFilters | undefined {
  const parsed = v.safeParse(v.nullish(FiltersSchema), value);
  return parsed.success ? (parsed.output ?? undefined) : undefined;
}
