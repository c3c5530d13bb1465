// Large files arrive in chunks, so that an upload can pause and resume.

import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  number,
  object,
  oneOf,
  optional,
  strictObject,
  text,
} from '../json';

/**
 * Only the lower end of index is checked, since the number of chunks is not known here.
 */
export const ChunkInfoSchema = object(() => ({
  /** from 0 */
  index: integer({ min: 0 }),
  /** null while it is missing */
  receivedAt: nullish(dateTime()),
  size: integer({ min: 0 }),
}));

/**
 * chunkIndex is a position and chunksReceived a count, so the one does not follow from the other
 * when chunks come out of order.
 */
export const ChunkUploadResponseSchema = object(() => ({
  bytesReceived: integer({ min: 0 }),
  /** from 0 */
  chunkIndex: integer({ min: 0 }),
  chunksReceived: integer({ min: 0 }),
  received: boolean(),
  sessionId: text(),
  totalChunks: integer({ min: 1 }),
}));

export const ChunkedUploadAbortResponseSchema = object(() => ({
  aborted: boolean(),
  chunksDeleted: integer({ min: 0 }),
  message: text(),
  sessionId: text(),
}));

/**
 * {} is a valid body, but a missing body is not. The limits on length fit a SHA-256 written in
 * hexadecimal (64 characters) or in Base64 (44); the characters themselves are not checked.
 */
export const ChunkedUploadCompleteRequestSchema = strictObject(() => ({
  /** SHA-256 of the whole file */
  checksum: nullish(text({ min: 32, max: 128 })),
}));

/**
 * above is exclusive and max inclusive: totalChunks runs from 1 to 100, and a fileSize of 0 is
 * refused.
 */
export const ChunkedUploadInitRequestSchema = strictObject(() => ({
  /** SHA-256 of the whole file */
  checksum: nullish(text({ min: 32, max: 128 })),
  contentType: text({ min: 1, max: 100 }),
  /** seconds that an image stays */
  displayDuration: nullish(integer({ min: 1 })),
  fileSize: integer({ above: 0 }),
  filename: text({ min: 1, max: 255 }),
  totalChunks: integer({ above: 0, max: 100 }),
  /** absent for the library alone */
  tvId: nullish(text()),
}));

/**
 * The pattern is checked only as text. Its first placeholder is spelled with an underscore, unlike
 * the field sessionId, so a client must replace it as written.
 */
export const ChunkedUploadInitResponseSchema = object(() => ({
  chunkSize: integer(),
  expiresAt: dateTime(),
  sessionId: text(),
  /** holds {session_id} and {index} */
  uploadUrlPattern: text(),
}));

export const ChunkedUploadPauseResponseSchema = object(() => ({
  chunksReceived: integer({ min: 0 }),
  message: text(),
  paused: boolean(),
  sessionId: text(),
  status: ChunkedUploadStatusSchema,
}));

/**
 * missingChunks may be absent but not null. status accepts each of the eight states, whatever
 * resumed says.
 */
export const ChunkedUploadResumeResponseSchema = object(() => ({
  chunksReceived: integer({ min: 0 }),
  message: text(),
  missingChunks: optional(list(integer())),
  resumed: boolean(),
  sessionId: text(),
  status: ChunkedUploadStatusSchema,
}));

/**
 * Other values are refused, so a new state must be added here before an answer can carry it.
 */
export const ChunkedUploadStatusSchema = oneOf(
  'pending',
  'uploading',
  'paused',
  'processing',
  'completed',
  'failed',
  'aborted',
  'expired',
);

/**
 * progressPercent may have a fraction, and both 0 and 100 pass. The fields tied to one state are
 * not checked against status, so a reader should look at status first.
 */
export const ChunkedUploadStatusResponseSchema = object(() => ({
  bytesReceived: integer({ min: 0 }),
  chunks: nullish(list(ChunkInfoSchema)),
  chunksReceived: integer({ min: 0 }),
  contentType: text(),
  createdAt: dateTime(),
  /** only when failed */
  errorMessage: nullish(text()),
  expiresAt: dateTime(),
  fileSize: integer({ above: 0 }),
  filename: text(),
  /** only when completed */
  mediaId: nullish(text()),
  missingChunks: optional(list(integer())),
  progressPercent: number({ min: 0, max: 100 }),
  sessionId: text(),
  status: ChunkedUploadStatusSchema,
  totalChunks: integer({ min: 1 }),
}));

/**
 * Parts count from 1, while the chunks of ChunkInfoSchema count from 0, so the two numbers cannot
 * be exchanged as they are.
 */
export const PresignedUrlInfoSchema = object(() => ({
  expiresAt: dateTime(),
  /** from 1 */
  partNumber: integer({ min: 1 }),
  url: text(),
}));
