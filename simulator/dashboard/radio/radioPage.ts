/*
 * Sends radio programmes to the screens and shows what they have reported back. Orders either
 * change the service's radio condition or go out as a message to the connected screens. The way
 * back is through the service's reports: each describe function takes one kind, checks the bodies
 * against a schema and turns them into lines. A body that doesn't fit is left out, so one odd
 * report doesn't break the page.
 */
import * as v from 'valibot';

import { MEDIA_TROUBLES } from '../../service/conditions';
import { isRadioAudio, PROGRAMMES, radioUpdate, titleOf } from '../../service/radio/programmes';
import { RadioCountsSchema } from '../../service/radio/radioApi';
import type { Report } from '../../service/Reports';
import type { StandIn } from '../../service/StandIn';
import { definePage, tellScreens } from '../Page';

/**
 * These schemas name just the fields that the page uses; further fields in a report don't make it
 * unreadable.
 */
const StateSchema = v.object({
  applied_version: v.nullable(v.string()),
  missing_audio_ids: v.array(v.string()),
});
const PlaysSchema = v.object({
  events: v.array(v.object({ mediaId: v.string(), status: v.string(), endedAt: v.optional(v.string()) })),
});
const HealthSchema = v.object({
  events: v.array(v.object({ eventType: v.string(), mediaId: v.optional(v.string()) })),
});

/**
 * Also a filter: an event type that isn't a key here gives no line among the failures.
 */
const TROUBLES = new Map([
  ['radio_player_stall', 'o player parou'],
  ['radio_storage_full', 'disco cheio'],
  ['radio_download_failed', 'download falhou'],
]);

/** Gives the screens something to play, and tells what they have said of it. */
export const radioPage = definePage({
  title: 'Rádio',

  describe: ({ service }) => ({
    state: describeState(service),
    trouble: service.conditions.radioTrouble,
    plays: describePlays(service),
    counts: describeCounts(service),
    failures: describeFailures(service),
  }),

  orders: v.variant('order', [
    v.object({
      order: v.literal('programme'),
      programme: v.picklist(Object.keys(PROGRAMMES) as (keyof typeof PROGRAMMES)[]),
      switch: v.picklist(['on', 'off']),
      volume: v.pipe(v.string(), v.transform(Number), v.minValue(0), v.maxValue(1)),
    }),
    v.object({ order: v.literal('trouble'), trouble: v.picklist(MEDIA_TROUBLES) }),
  ]),

  // A trouble is a condition of the service and succeeds without any screen. A programme has to be
  // heard, so its answer is false when no screen is connected.
  carryOut({ service }, order) {
    if (order.order === 'trouble') {
      service.conditions.radioTrouble = order.trouble;
      return true;
    }
    const { programme, volume } = order;
    // The form's "on" or "off" becomes a boolean, and the volume is already a number between 0 and
    // 1. The time comes from the service's clock, not from the browser.
    const data = radioUpdate({ programme, volume, isOn: order.switch === 'on' }, service.now());
    return tellScreens(service, { type: 'radio_config_update', data });
  },
});

const time = (at: number | string) => new Date(at).toLocaleTimeString('pt-BR');

function describeState({ reports }: StandIn): string {
  const report = reports.of('radio_state').latest[0];
  // Without a report the body is undefined, which fails the check too, so silence and an
  // unreadable report lead to the same sentence.
  const state = v.safeParse(StateSchema, report?.body);
  if (!report || !state.success) return 'A TV ainda não disse nada da rádio.';
  const { applied_version: version, missing_audio_ids: missing } = state.output;
  if (version === null) return 'Sem programação na TV.';
  const files = missing.length > 0 ? `faltam ${missing.map(titleOf).join(', ')}` : 'completa';
  // The version is a time in milliseconds written as text. It must become a number first, because
  // a Date made from the bare digits as text would be invalid.
  return `Na TV a de ${time(Number(version))}, ${files}.`;
}

/** The newest first. */
function describePlays(service: StandIn): string[] {
  // A batch can hold plays of other media, which are filtered out. The events within a batch are
  // reversed to put its last one first. A play without endedAt takes the time of its report.
  return each(service, '/api/metrics/play/batch', PlaysSchema, ({ events }, { at }) =>
    events
      .filter(({ mediaId }) => isRadioAudio(mediaId))
      .reverse()
      .map(({ mediaId, status, endedAt = at }) => {
        // Any status other than "completed" is shown as skipped.
        const outcome = status === 'completed' ? '' : ' (pulada)';
        return `${time(endedAt)} ${titleOf(mediaId)}${outcome}`;
      }),
  );
}

function describeCounts(service: StandIn): string[] {
  // The body is one set of counts and not a list of events, so each readable report gives exactly
  // one line.
  return each(service, 'radio/metrics', RadioCountsSchema, (counts, { at }) => {
    const { plays, interleaves, skips, onAirSec, silenceSec } = counts;
    return [
      `${time(at)} músicas ${plays}, anúncios ${interleaves}, puladas ${skips}, ` +
        `no ar ${onAirSec} s, em silêncio ${silenceSec} s`,
    ];
  });
}

function describeFailures(service: StandIn): string[] {
  // One report may give several lines or none. The time is that of the report, as the schema takes
  // none from the events, and the title is added only when the event names a medium.
  return each(service, '/api/metrics/health-events/batch', HealthSchema, ({ events }, { at }) =>
    events.flatMap(({ eventType, mediaId }) => {
      const trouble = TROUBLES.get(eventType);
      return trouble ? [`${time(at)} ${trouble}${mediaId ? `: ${titleOf(mediaId)}` : ''}`] : [];
    }),
  );
}

/** The lines of all reports of a kind that can be read. */
function each<Schema extends v.GenericSchema>(
  { reports }: StandIn,
  kind: string,
  schema: Schema,
  describe: (body: v.InferOutput<Schema>, report: Report) => string[],
): string[] {
  // An empty list for an unreadable body vanishes in flatMap, so callers get one flat list in the
  // order of the reports.
  return reports.of(kind).latest.flatMap((report) => {
    const checked = v.safeParse(schema, report.body);
    return checked.success ? describe(checked.output, report) : [];
  });
}
