import { errorText } from '../../../lib/errorText';
import { httpService, type HttpService } from '../../http/httpService';
import { getLogger } from '../../logging/getLogger';
import { type Screen, screen } from '../../screen';
import type { RadioMetricsAccumulator } from './RadioMetricsAccumulator';
import type { RadioMetricsDelta } from './RadioMetricsDelta';

const log = getLogger('radio-metrics-reporter');

/** Gives how many days the server has taken. Never rejects: the others stay in the accumulator. */
export async function flushRadioMetrics(
  accumulator: RadioMetricsAccumulator,
  post = postRadioDelta,
): Promise<number> {
  const deltas = accumulator.drain();
  const failed: RadioMetricsDelta[] = [];
  let error = '';
  for (const delta of deltas) {
    try {
      await post(delta);
    } catch (failure) {
      failed.push(delta);
      error = errorText(failure);
    }
  }
  const sent = deltas.length - failed.length;
  if (failed.length > 0) {
    accumulator.restore(failed);
    log.warn('radio.metrics_flush_failed', { pendentes: failed.length, enviados: sent, error });
  } else if (sent > 0) log.info('radio.metrics_flushed', { deltas: sent });
  return sent;
}

/** Rejects unless the server has taken it. */
export async function postRadioDelta(
  { day, onAirSec, silenceSec, plays, interleaves, skips, restarts, perAudio }: RadioMetricsDelta,
  { tvId, token }: Pick<Screen, 'tvId' | 'token'> = screen,
  http: Pick<HttpService, 'postJson'> = httpService,
): Promise<void> {
  if (!tvId || !token) throw new Error('sem tvId/token');
  await http.postJson(`/api/tvs/${encodeURIComponent(tvId)}/radio/metrics`, {
    tvId,
    day,
    onAirSec,
    silenceSec,
    plays,
    interleaves,
    skips,
    restarts,
    // The server reads these names in another style than the others.
    perAudio: perAudio.map((audio) => ({
      audio_id: audio.audioId,
      plays: audio.plays,
      on_air_sec: audio.onAirSec,
    })),
  });
}
