// Items that are meant for certain regions.

import { integer, list, number, object, optional, text, withDefault } from '../json';

/** Reaches this many kilometres around its centre. */
export const GeoPinModelSchema = object(() => ({
  label: withDefault(text({ max: 120 }), ''),
  lat: number({ min: -90, max: 90 }),
  lon: number({ min: -180, max: 180 }),
  radiusKm: withDefault(number({ min: 1, max: 100 }), 10),
}));

/** Without pins the item is meant for everywhere. */
export const GeoTargetingModelSchema = object(() => ({
  pins: optional(list(GeoPinModelSchema, { max: 20 })),
}));

/** How much being near counts; 0 switches it off. */
export const GeoWeightsModelSchema = object(() => ({
  matchBoost: withDefault(integer({ min: 0, max: 500 }), 150),
  offTargetPenalty: withDefault(integer({ min: 0, max: 500 }), 60),
  proximityBoost: withDefault(integer({ min: 0, max: 500 }), 40),
}));

export const GeocodeResultModelSchema = object(() => ({
  city: withDefault(text(), ''),
  label: text(),
  lat: number(),
  lon: number(),
  state: withDefault(text(), ''),
}));

export const GeocodeSearchResponseSchema = object(() => ({
  results: optional(list(GeocodeResultModelSchema)),
}));
