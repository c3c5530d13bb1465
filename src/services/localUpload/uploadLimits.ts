import { PHONE_FORMATS } from '../media/formats';

export const ALLOWED_UPLOAD_MIME_TYPES = PHONE_FORMATS.map(({ type }) => type);
export type UploadMimeType = (typeof ALLOWED_UPLOAD_MIME_TYPES)[number];

const BYTES_PER_MB = 1024 ** 2;
export const MAX_UPLOAD_BYTES = 500 * BYTES_PER_MB;
/** As people are told it. */
export const MAX_UPLOAD_MB = Math.floor(MAX_UPLOAD_BYTES / BYTES_PER_MB);

export const MAX_CODE_ATTEMPTS = 3;
export const CODE_TTL_MS = 5 * 60_000;
/** For the file, after the right code. */
export const UPLOAD_TTL_MS = 10 * 60_000;
export const SESSION_MAX_MS = 15 * 60_000;
