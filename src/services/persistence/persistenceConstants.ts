/** The format of the stored envelopes. */
export const DATA_VERSION = '1.2.0';
/** Of each type. */
export const MAX_BACKUPS = 3;
/** In UTF-8 bytes. */
export const MAX_BACKUP_SIZE = 2 * 1024 * 1024;
