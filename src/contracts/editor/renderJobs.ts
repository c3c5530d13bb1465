// Turning designs into images, and the machines that do it.

import {
  anything,
  boolean,
  integer,
  list,
  map,
  nullable,
  nullish,
  number,
  object,
  oneOf,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * The list may be left out, but null in its place is refused. An empty list passes because only a
 * maximum is set: 200 hashes are accepted and 201 refuse the whole request.
 */
export const ArtifactLookupRequestSchema = object(() => ({
  renderHashes: optional(list(text(), { max: 200 })),
}));

/**
 * ArtifactModelSchema is a const declared further down, so it has to be read inside the function.
 * Read while the module loads, it would throw. Both fields can be absent after parsing, so a
 * reader must handle a missing map as well as an empty one.
 */
export const ArtifactLookupResponseSchema = object(() => ({
  /** by render hash */
  found: optional(map(ArtifactModelSchema)),
  missing: optional(list(text())),
}));

/** A finished image, which the same design need not render again. */
export const ArtifactModelSchema = object(() => ({
  contentType: withDefault(text(), 'image/png'),
  height: withDefault(integer(), 0),
  lane: withDefault(text(), 'warm'),
  renderHash: text(),
  s3Url: text(),
  width: withDefault(integer(), 0),
}));

/**
 * A width or height that is left out becomes 0, so after parsing it looks the same as a 0 that was
 * sent. The limits are inclusive: 20000 passes and 20001 is refused. A renderHash of 7 characters
 * is too short, and one of 8 passes.
 */
export const RegisterArtifactRequestSchema = object(() => ({
  artId: nullish(text({ max: 128 })),
  bytes: withDefault(integer({ min: 0 }), 0),
  campaignId: nullish(text({ max: 128 })),
  contentType: withDefault(text({ max: 64 }), 'image/png'),
  height: withDefault(integer({ min: 0, max: 20000 }), 0),
  renderHash: text({ min: 8, max: 64 }),
  s3Url: text({ min: 1, max: 1024 }),
  width: withDefault(integer({ min: 0, max: 20000 }), 0),
}));

/**
 * The schema does not compare count with the length of jobIds.
 */
export const RenderBatchAcceptedSchema = object(() => ({
  batchId: text(),
  count: integer(),
  jobIds: list(text()),
}));

/**
 * One bad job refuses the whole batch, and so does a misspelled key inside a job, because the jobs
 * are strict objects too. An empty list is refused, as are more than 200 jobs.
 */
export const RenderBatchRequestSchema = strictObject(() => ({
  callbackRef: nullish(text()),
  jobs: list(RenderJobRequestSchema, { min: 1, max: 200 }),
  webhookUrl: nullish(text()),
}));

/**
 * The counts are checked one by one and not against each other: total 5 with done 3, failed 1 and
 * pending 0 still parses.
 */
export const RenderBatchStatusSchema = object(() => ({
  batchId: text(),
  done: integer(),
  failed: integer(),
  jobs: list(RenderJobStatusSchema),
  pending: integer(),
  total: integer(),
}));

export const RenderHealthResponseSchema = object(() => ({
  expectedVersion: withDefault(text(), ''),
  healthy: boolean(),
  lambdaConfigured: boolean(),
  targets: list(RenderTargetHealthSchema),
  total: integer(),
  upCount: integer(),
}));

/**
 * Only an absent status becomes "queued"; null is refused.
 */
export const RenderJobAcceptedSchema = object(() => ({
  jobId: text(),
  status: withDefault(text(), 'queued'),
}));

/**
 * Unknown keys are refused here, so a new field must be added to this schema before callers send
 * it. designProps has to be present, though an empty map will do. A scale of 0 is refused and 4
 * passes. In schemaMapping the whole map may be null, and so may each value in it.
 */
export const RenderJobRequestSchema = strictObject(() => ({
  callbackRef: nullish(text()),
  /** by field, then by part */
  compositeValues: nullish(map(map(anything()))),
  designProps: map(anything()),
  editorProjectId: text({ min: 1 }),
  format: withDefault(oneOf('jpeg', 'png', 'pdf'), 'jpeg'),
  scale: nullish(number({ above: 0, max: 4 })),
  schemaMapping: nullish(map(nullable(text()))),
  webhookUrl: nullish(text()),
}));

/**
 * Only jobId and status are required. The status is free text, so a value new to the reader still
 * parses and the reader must cope with it. An absent retryCount becomes 0, while attempts stays
 * absent.
 */
export const RenderJobStatusSchema = object(() => ({
  attempts: nullish(integer()),
  batchId: nullish(text()),
  createdAt: nullish(text()),
  createdBy: nullish(text()),
  dispatchKind: nullish(text()),
  error: nullish(text()),
  finishedAt: nullish(text()),
  jobId: text(),
  origin: nullish(text()),
  queueMs: nullish(integer()),
  renderMs: nullish(integer()),
  renderVersion: nullish(text()),
  resultContentType: nullish(text()),
  resultUrl: nullish(text()),
  retryCount: withDefault(integer(), 0),
  sourceNode: nullish(text()),
  startedAt: nullish(text()),
  status: text(),
  totalMs: nullish(integer()),
  validation: nullish(map(anything())),
  workerId: nullish(text()),
}));

/**
 * Defaults are filled in during parsing, so a node sent without enabled or priority reads as true
 * and 100, just as if the caller had chosen them. The id and token have no default and stay
 * absent.
 */
export const RenderNodeInputSchema = strictObject(() => ({
  enabled: withDefault(boolean(), true),
  id: nullish(text()),
  label: withDefault(text(), ''),
  priority: withDefault(integer(), 100),
  /** absent keeps the stored one */
  token: nullish(text()),
  url: text(),
}));

/**
 * The answer says whether a token exists and carries a mask of it. Parsing drops keys not listed
 * here, so a field named token would not come through.
 */
export const RenderNodeResponseSchema = object(() => ({
  enabled: boolean(),
  hasToken: boolean(),
  id: text(),
  label: text(),
  priority: integer(),
  tokenMask: text(),
  url: text(),
}));

/**
 * An empty list passes, but leaving nodes out does not.
 */
export const RenderNodesUpdateSchema = strictObject(() => ({
  nodes: list(RenderNodeInputSchema),
}));

/**
 * An absent or null latencyMs is kept apart from a latency of 0.
 */
export const RenderTargetHealthSchema = object(() => ({
  detail: text(),
  editorEngine: withDefault(boolean(), false),
  id: text(),
  kind: text(),
  latencyMs: nullish(integer()),
  rendersServed: nullish(integer()),
  stale: withDefault(boolean(), false),
  status: text(),
  url: text(),
  version: withDefault(text(), ''),
}));

/**
 * The batchId may be absent or null here, whereas RenderBatchAcceptedSchema requires one.
 */
export const RenderTestGenerateAcceptedSchema = object(() => ({
  batchId: nullish(text()),
  count: integer(),
  jobIds: list(text()),
}));

/** Runs real jobs to see whether everything works. */
export const RenderTestGenerateRequestSchema = strictObject(() => ({
  count: withDefault(integer({ min: 1, max: 10 }), 1),
  designProps: nullish(map(anything())),
  /** absent takes the sample project */
  editorProjectId: nullish(text()),
  scale: nullish(number({ above: 0, max: 4 })),
  schemaMapping: nullish(map(nullable(text()))),
}));

/** Clears image links that many records share by mistake. */
export const SanitizeOrientationRequestSchema = object(() => ({
  /** false only counts */
  apply: withDefault(boolean(), false),
  minShared: withDefault(integer({ min: 2, max: 1000 }), 3),
}));

/**
 * Counters that are left out become 0, but sampleUrls stays absent and does not turn into an empty
 * list.
 */
export const SanitizeOrientationResponseSchema = object(() => ({
  clearedLandscape: withDefault(integer(), 0),
  clearedPortrait: withDefault(integer(), 0),
  landscapeDupeUrls: withDefault(integer(), 0),
  portraitDupeUrls: withDefault(integer(), 0),
  sampleUrls: optional(list(text())),
  scanned: withDefault(integer(), 0),
}));
