// The optimiser that prepares uploaded media for the screens.

import {
  boolean,
  integer,
  map,
  nullable,
  nullish,
  number,
  object,
  oneOf,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * {} passes, since any of the names may be null or absent. The object itself is still required
 * where WebhookStatsResponseSchema uses it.
 */
export const AWSResourcesInfoSchema = object(() => ({
  inputBucket: nullish(text()),
  lambdaFunction: nullish(text()),
  outputBucket: nullish(text()),
}));

/** What the optimiser reports when it is done. */
export const OptimizationResultSchema = strictObject(() => ({
  compressionRatio: nullish(integer()),
  contentType: nullish(text()),
  duration: nullish(number()),
  errorMessage: nullish(text()),
  errorType: nullish(text()),
  height: nullish(integer()),
  jobId: text(),
  mediaId: text(),
  optimizedS3Key: nullish(text()),
  optimizedSize: nullish(integer()),
  originalSize: nullish(integer()),
  processingTimeMs: nullish(integer()),
  /** "success" or "failed" */
  status: text(),
  thumbnailContentType: nullish(text()),
  thumbnailS3Key: nullish(text()),
  timestamp: nullish(text()),
  userId: nullish(text()),
  width: nullish(integer()),
}));

/** The upload is in; the media follows later. */
export const ProcessingJobAcceptedResponseSchema = object(() => ({
  estimatedDurationMs: nullish(integer()),
  jobId: text(),
  mediaId: text(),
  message: withDefault(nullable(text()), 'Upload aceito para processamento'),
  status: withDefault(oneOf('queued', 'processing'), 'queued'),
  success: withDefault(boolean(), true),
  userId: text(),
}));

/**
 * currentUsage has free keys with whole numbers as values, and an empty object is valid.
 */
export const RateLimitingInfoSchema = object(() => ({
  currentUsage: map(integer()),
  maxUploadsPerHour: integer(),
  usersTracked: integer(),
}));

/**
 * Only whether a key is configured is told, as a boolean. Keys that are not listed are shed from
 * the parsed value.
 */
export const WebhookHealthResponseSchema = object(() => ({
  apiKeyConfigured: boolean(),
  service: text(),
  status: text(),
  timestamp: text(),
  webhookUrl: text(),
}));

/**
 * success has no default here, unlike in ProcessingJobAcceptedResponseSchema: leaving it out is an
 * error.
 */
export const WebhookResponseSchema = object(() => ({
  jobId: text(),
  message: text(),
  processedAt: text(),
  success: boolean(),
}));

/**
 * Both nested objects are checked with their own schemas and shed their unknown keys too.
 * timestamp is any text, so parse it with care.
 */
export const WebhookStatsResponseSchema = object(() => ({
  awsResources: AWSResourcesInfoSchema,
  rateLimiting: RateLimitingInfoSchema,
  service: text(),
  timestamp: text(),
}));
