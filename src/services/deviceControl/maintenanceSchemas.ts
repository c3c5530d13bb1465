import * as v from 'valibot';

export const MAINTENANCE_SOURCES = ['combo', 'server', 'adb_auto', 'manual'] as const;
export type MaintenanceSource = (typeof MAINTENANCE_SOURCES)[number];

export const DEFAULT_MAINTENANCE_WINDOW_MS = 900_000;
export const MAX_MAINTENANCE_WINDOW_MS = 3_600_000;

/** What the server sends to open or close a window. */
export const MaintenanceModeRequestSchema = v.object({
  enabled: v.optional(v.boolean(), true),
  durationMs: v.nullish(
    v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(MAX_MAINTENANCE_WINDOW_MS)),
  ),
  reason: v.nullish(v.pipe(v.string(), v.minLength(1), v.maxLength(256))),
  tvId: v.nullish(v.string()),
});

export const MaintenancePersistedSchema = v.object({
  until: v.pipe(v.number(), v.integer(), v.minValue(0)),
  reason: v.nullish(v.string()),
  source: v.nullish(v.picklist(MAINTENANCE_SOURCES)),
});
export type MaintenancePersisted = v.InferOutput<typeof MaintenancePersistedSchema>;
