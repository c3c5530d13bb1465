/*
 * Turns the start, completion or failure of a download into an event and hands it to the listener
 * set for that kind. The three notify methods share two steps: subject gives the fields common to
 * all events, and deliver calls the listener or logs that there is none. Nothing is queued for a
 * listener that comes later, so the callbacks have to be set before the downloads begin.
 */
import { guardedSync } from '../../../lib/guarded';
import { withoutAbsent } from '../../../lib/withoutAbsent';
import { getLogger } from '../../logging/getLogger';
import { versionOf } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { systemEventBatcher } from '../../telemetry/systemEventBatcher';
import type { DownloadCompletedEvent, DownloadFailedEvent, DownloadStartedEvent } from '../downloadEvents';
import type { DownloadErrorKind } from './classifyDownloadError';
import { MAX_RETRY_ATTEMPTS } from './DownloadRetryTracker';

const log = getLogger('media-cache');

type Sink<Event> = ((event: Event) => void) | null;

/** Tells whoever listens what becomes of the downloads. Each event has one listener at most. */
export class DownloadEventSinks {
  onDownloadStartedCallback: Sink<DownloadStartedEvent> = null;
  onDownloadCompletedCallback: Sink<DownloadCompletedEvent> = null;
  onDownloadFailedCallback: Sink<DownloadFailedEvent> = null;

  constructor(
    private readonly systemEvents: Pick<typeof systemEventBatcher, 'enqueue'> = systemEventBatcher,
  ) {}

  notifyDownloadStarted(media: Media, attempt: number): void {
    // The size that the playlist's metadata states, not a measured one; the completed event
    // carries the size that its caller passes.
    const file_size = media.metadata?.optimization?.optimizedSize;
    const event = {
      ...subject(media),
      ...withoutAbsent({ file_size }),
      attempt,
      max_attempts: MAX_RETRY_ATTEMPTS,
    };
    deliver(this.onDownloadStartedCallback, event, 'Erro ao chamar callback de início');
  }

  notifyDownloadCompleted(media: Media, fileSize: number, durationMs: number): void {
    // Enqueued before delivery and apart from it, so telemetry gets this even when nobody listens
    // for completions.
    if (media.optimized || versionOf(media)) {
      guardedSync(log.debug, 'Evento de otimização não registrado', () =>
        this.systemEvents.enqueue({ eventType: 'media_optimization_received', subjectId: media.id }),
      );
    }
    const event = { ...subject(media), file_size: fileSize, download_duration_ms: Math.round(durationMs) };
    deliver(this.onDownloadCompletedCallback, event, 'Erro ao chamar callback de conclusão');
  }

  notifyDownloadFailed(
    media: Media,
    { code, isPermanent }: DownloadErrorKind,
    message: string,
    attempt: number,
  ): void {
    // Only a forecast for the listener: nothing is scheduled here. With a maximum of 3, a passing
    // failure gives true at attempts 1 and 2 and false at 3; a permanent one gives false at once.
    const willRetry = !isPermanent && attempt < MAX_RETRY_ATTEMPTS;
    log.warn('Notificando falha de download', {
      id: media.id.slice(0, 8),
      code,
      isPermanent,
      attempt,
      willRetry,
    });
    const event = {
      ...subject(media),
      error_code: code,
      error_message: message,
      is_permanent: isPermanent,
      attempt,
      max_attempts: MAX_RETRY_ATTEMPTS,
      will_retry: willRetry,
    };
    deliver(this.onDownloadFailedCallback, event, 'Erro ao chamar callback de falha');
  }
}

/**
 * The timestamp is the wall clock at the time of the notice, not when the transfer itself began or
 * ended. A missing title becomes an empty string, so the field is there for listeners.
 */
function subject({ id, title = '', type }: Media) {
  return { media_id: id, media_title: title, media_type: type, timestamp: new Date().toISOString() };
}

function deliver<Event extends { media_id: string }>(
  sink: Sink<Event>,
  event: Event,
  failureText: string,
): void {
  if (!sink) {
    log.warn('Evento de download sem destinatário', { id: event.media_id.slice(0, 8) });
    return;
  }
  // The listener runs within the notify call, so a slow one holds up whoever reports the download.
  guardedSync(log.error, failureText, () => sink(event));
}
