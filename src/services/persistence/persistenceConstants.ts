export const STORAGE_KEYS = {
  TV_AUTH_TOKEN: '@quenvaris:tv_auth_token',
  TV_DATA: '@quenvaris:tv_data',
  TV_COMPLETE_STATE: '@quenvaris:tv_complete_state',
  TV_BACKUP_PREFIX: '@quenvaris:backup:',
} as const;

/** The format of the stored envelopes. */
export const DATA_VERSION = '1.2.0';
/** Of each type. */
export const MAX_BACKUPS = 3;
/** In UTF-8 bytes. */
export const MAX_BACKUP_SIZE = 2 * 1024 * 1024;
