import { guardedSync } from '../../lib/guarded';
import { uptimeMs } from '../../lib/Stopwatch';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { resolveEffectiveDuration } from '../media/playability';
import { metricsBatcher } from '../metricsBatcher';
import { type Screen, screen } from '../screen';
import { getCurrentTime } from '../serverClock';
import { type HealthEvent, healthEventBatcher } from '../telemetry/healthEventBatcher';
import { playlistSequenceMonitor, type PlaylistSequenceMonitor } from './PlaylistSequenceMonitor';
import { clampViewTime, classifyPlaybackShortfall, describeShortfall, wasMediaCompleted } from './viewTime';

const log = getLogger('media-tracking');

/** "auto" leaves it to the time on the screen; so does "replaced", for what has given way to something else. */
export type MediaEndStatus = 'auto' | 'replaced' | 'completed' | 'skipped' | 'error';

/** What the proof of one showing needs. */
interface Tracked {
  media: Media;
  number: number;
  sessionId: string;
  since: number;
}

interface Reports {
  metrics: Pick<typeof metricsBatcher, 'enqueue'>;
  health: Pick<typeof healthEventBatcher, 'enqueue'>;
}

/** What a health event tells besides its type. */
type HealthFields = {
  [Field in Exclude<keyof HealthEvent, 'eventType'>]?: HealthEvent[Field] | undefined;
};

/** Writes the proof of play: one record for each showing of an item, with the seconds that it was on the screen. */
export class MediaTracking {
  private tracked: Tracked | null = null;

  constructor(
    private readonly playlist: () => readonly Media[],
    private readonly owner: Pick<Screen, 'tvId' | 'userId' | 'isAuthenticated'> = screen,
    private readonly reports: Reports = { metrics: metricsBatcher, health: healthEventBatcher },
    private readonly sequence: Pick<PlaylistSequenceMonitor, 'observe' | 'forget'> = playlistSequenceMonitor,
    /** The server's time as far as it is known: televisions wake with any date. */
    private readonly now = getCurrentTime,
  ) {}

  /** The number of the showing that is being recorded. */
  get trackedShowing(): number | null {
    return this.tracked?.number ?? null;
  }

  /** `number` tells showings apart, also two of the same item. */
  handleMediaStart(media: Media, number = 0): void {
    if (!this.isOwned()) return;
    if (media.type !== 'image' && media.type !== 'video') {
      log.debug(`Tipo de mídia não suportado para tracking: ${media.type}`);
      return;
    }
    const sessionId = `media_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`;
    this.tracked = { media, number, sessionId, since: uptimeMs() };
    this.checkSequence(media);
    log.debug('MEDIA_TRACKING_START', { id: media.id, title: media.title, type: media.type, sessionId });
  }

  /** Does nothing when no item is tracked. `agoMs`: nobody has seen it since then. */
  handleMediaEnd(given: MediaEndStatus = 'completed', agoMs = 0): void {
    const { tracked } = this;
    if (!tracked) return;
    this.tracked = null;
    if (!this.isOwned()) {
      // Kept, it would be reported with a later showing's end, or to the next account.
      const { isAuthenticated, userId, tvId } = this.owner;
      const known = { isAuthenticated, hasUserId: Boolean(userId), hasTvId: Boolean(tvId) };
      log.warn('Token ausente ao enfileirar métricas - ignorando', known);
      return;
    }
    const { id } = tracked.media;
    const media = this.playlist().find((item) => item.id === id);
    const elapsedMs = uptimeMs() - agoMs - tracked.since;
    const measured = Math.floor(elapsedMs / 1000);
    // The date may have become known meanwhile.
    const endedAt = this.now() - agoMs;
    const { value: viewTimeSec, clamped } = clampViewTime(measured, media);
    const automatic = wasMediaCompleted(media, viewTimeSec) ? 'completed' : 'skipped';
    const isReplaced = given === 'replaced';
    const status = isReplaced || given === 'auto' ? automatic : given;
    if (clamped) this.reportClamped(tracked.media, measured, viewTimeSec);
    else if (media && !isReplaced) this.reportShortfall(media, given, viewTimeSec);
    // Whoever replaces an item also chooses the next.
    if (isReplaced) this.sequence.forget();
    log.debug('MEDIA_TRACKING_END', { id, sessionId: tracked.sessionId, viewTimeSec, given, status });
    // A restart between two items comes just after the second one's start, and nobody has seen that.
    if (given === 'auto' && status === 'skipped' && viewTimeSec === 0) return;

    guardedSync(log.warn, 'Falha ao enviar métricas', () =>
      this.reports.metrics.enqueue({
        mediaId: id,
        ...withoutAbsent({ mediaTitle: media?.title, mediaUrl: media?.url }),
        startedAt: new Date(endedAt - elapsedMs).toISOString(),
        endedAt: new Date(endedAt).toISOString(),
        viewTimeSec,
        status,
      }),
    );
  }

  private isOwned(): boolean {
    const { isAuthenticated, userId, tvId } = this.owner;
    return isAuthenticated && Boolean(userId && tvId);
  }

  private checkSequence({ id, title }: Media): void {
    const violation = this.sequence.observe({ startedId: id, order: this.playlist().map((item) => item.id) });
    if (!violation) return;
    const { detail } = violation;
    log.warn('MEDIA_SEQUENCE_VIOLATION', { message: `Playlist out of order — ${detail}` });
    this.reportHealth('sequence_violation', { mediaId: id, mediaTitle: title, detail });
  }

  private reportClamped({ id, title }: Media, measured: number, actualSec: number): void {
    log.warn('MEDIA_VIEWTIME_CLAMPED', {
      message: `View time clamped from ${measured}s to ${actualSec}s - MediaId: ${id} (clock jump/stall suspected)`,
    });
    const detail = `measured=${measured}s`;
    this.reportHealth('viewtime_clamped', { mediaId: id, mediaTitle: title, actualSec, detail });
  }

  private reportShortfall(media: Media, status: MediaEndStatus, actualSec: number): void {
    const shortfall = classifyPlaybackShortfall(actualSec, media);
    if (shortfall !== 'incomplete' && shortfall !== 'underrun') return;
    this.reportHealth(shortfall === 'incomplete' ? 'video_incomplete' : 'playback_underrun', {
      mediaId: media.id,
      mediaTitle: media.title,
      expectedSec: wholeSeconds(resolveEffectiveDuration(media)),
      actualSec,
      detail: describeShortfall(status, actualSec, media),
    });
  }

  private reportHealth(eventType: HealthEvent['eventType'], fields: HealthFields): void {
    guardedSync(log.warn, 'Falha ao enviar evento de saúde', () =>
      this.reports.health.enqueue({ eventType, ...withoutAbsent(fields) }),
    );
  }
}

const wholeSeconds = (seconds: number | undefined) => (seconds ? Math.floor(seconds) : undefined);
