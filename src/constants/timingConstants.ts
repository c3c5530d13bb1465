/** In seconds; for images that say nothing of their own. */
export const DEFAULT_IMAGE_DISPLAY_DURATION = 20;

/** Only `MAX_ATTEMPTS` is read, and only as a text: no attempt is the last. The pace is that of `reconnectPolicy.ts`. */
export const RECONNECT_CONFIG = {
  MAX_ATTEMPTS: 50,
  BASE_DELAY: 1000,
  MAX_DELAY: 30_000,
  ENABLED: true,
} as const;

export const PAIRING_CODE_GENERATION_CONFIG = {
  MAX_RETRIES: 5,
  BASE_DELAY: 2000,
  MAX_DELAY: 30_000,
  RESET_AFTER_ATTEMPTS: 5,
  TIMEOUT: 15_000,
} as const;

export const PAIRING_CODE_TTL_SECONDS = 300;
export const PAIRING_CODE_TTL_MS = PAIRING_CODE_TTL_SECONDS * 1000;

/** A code is refreshed this long before it expires. */
export const PAIRING_CODE_REFRESH_BUFFER_SECONDS = 30;
export const PAIRING_CODE_REFRESH_DELAY_MS =
  (PAIRING_CODE_TTL_SECONDS - PAIRING_CODE_REFRESH_BUFFER_SECONDS) * 1000;
/** After a refresh that found the socket closed. */
export const PAIRING_CODE_REFRESH_RETRY_MS = 30_000;
