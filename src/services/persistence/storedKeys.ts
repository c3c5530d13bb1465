/**
 * Every key of the key-value store. A row decides whether a removed screen takes it to its next owner. No text may change:
 * televisions have them on their disks.
 */

/** What makes the screen part of its account. */
export const STORAGE_KEYS = {
  TV_AUTH_TOKEN: '@quenvaris:tv_auth_token',
  TV_DATA: '@quenvaris:tv_data',
  TV_COMPLETE_STATE: '@quenvaris:tv_complete_state',
  TV_BACKUP_PREFIX: '@quenvaris:backup:',
} as const;

/** They go when the screen leaves its account. Long texts and queues lie in pieces beside them, under ":0" and so on. */
export const ACCOUNT_KEYS = {
  ...STORAGE_KEYS,
  APP_MODE_BEFORE: '@quenvaris:app_mode_before',
  AUDIO_SETTINGS: '@quenvaris_audio_settings',
  EDITOR_LAYOUT: '@quenvaris:editor_layout',
  LOST_FILMS: '@quenvaris:codec_restart_media',
  MAINTENANCE_MODE: '@quenvaris/maintenance_mode',
  MEDIA_CACHE_ALL_DOWNLOADED: 'media_cache_all_downloaded',
  MEDIA_CACHE_ETAGS: 'media_cache_etags',
  MEDIA_CACHE_LAYOUT_IMAGES: 'media_cache_layout_images',
  MEDIA_CACHE_STATE: 'media_cache_state',
  OPENING_PICTURE: '@quenvaris:opening_picture',
  PAIR_CODE: '@quenvaris:pair_code_data',
  PAIR_CODE_FILE_PATH: '@quenvaris:pair_code_file_path',
  PLAYLIST_POSITION: '@quenvaris:playlist_position',
  PRICE_TABLE: '@quenvaris:price_table_data',
  RADIO_NEXT: '@quenvaris_radio_next',
  RADIO_STATE: '@quenvaris_radio_state',
  RADIO_UNSENT_COUNTS: '@quenvaris:radio_unsent_counts',
  SCREEN_LOCK: '@quenvaris:screen_lock',
  USB_PLAYLIST: '@quenvaris:usb_playlist',

  // Reports that the server hasn't confirmed.
  BATCH_EVENT_QUEUE: '@quenvaris:batch_event_queue',
  DEVICE_TELEMETRY_QUEUE: '@quenvaris:device_telemetry_queue',
  DOWNLOAD_EVENT_QUEUE: 'download_event_queue',
  HEALTH_EVENT_QUEUE: '@quenvaris:health_event_queue',
  LOG_SESSION: '@quenvaris:log_session_id',
  LOGS_UPLOAD_QUEUE: '@quenvaris:tv_logs_upload_queue',
  METRICS_BATCH_QUEUE: '@quenvaris:metrics_batch_queue',
  SYSTEM_EVENT_QUEUE: '@quenvaris:system_event_queue',

  // Of the player's own runs: a removed screen begins anew.
  APP_HEARTBEAT: '@quenvaris:app_heartbeat_ts',
  DEVICE_BIND: '@quenvaris:device_bind',
  HARMLESS_FAILURES: '@quenvaris:harmless_failures',
  LAST_RELOAD_EVENT: '@quenvaris:last_reload_event',
  /** Milliseconds since the epoch: with `POST_RELOAD`, it tells the next start that it follows a prepared restart. */
  LAST_RELOAD_TIMESTAMP: '@quenvaris:last_reload_timestamp',
  LAST_SERVER_TIME: '@quenvaris:last_server_time',
  POST_RELOAD: '@quenvaris:post_ota_reload',
  RELOAD_HISTORY: '@quenvaris:reload_history',
  SAFE_MODE: '@quenvaris:safe_mode',
  SCHEDULED_RELOAD_DONE: '@quenvaris:scheduled_reload_done_window',
  SCHEDULED_RELOAD_REASON: '@quenvaris:scheduled_reload_reason',
  SHORT_LIVES: '@quenvaris:short_lives',
} as const;

/** They stay, whoever owns the screen. */
export const DEVICE_KEYS = {
  /** A power cut during a removal must not leave a screen that takes itself for one without an account. */
  APP_MODE: '@quenvaris:app_mode',
  APPLIED_UPDATES: '@quenvaris/applied_updates',
  CLOCK_OFFSET: '@quenvaris_radio_clock_offset',
  DEBUG: 'quenvaris-debug-store',
  IS_COPY: 'quenvaris_is_copy',
  LAST_UPDATE_STATUS: '@quenvaris/last_update_status',
  NATIVE_UPDATE_PENDING: '@quenvaris/native_update_pending',
  ORIENTATION: '@orientation_preferences',
  PENDING_APPLY_UPDATE_ID: '@quenvaris/pending_apply_update_id',
  REFUSED_UPDATE_ID: '@quenvaris/refused_update_id',
  SECRET_CALL: 'quenvaris_secret_call',
  /** So that a removal doesn't forget what it has yet to delete. */
  PENDING_DELETE_PREFIX: 'quenvaris_pending_delete:',
  /** The television stays in reach of passers-by. */
  SETTINGS_BLOCK: '@quenvaris/settings_block',
  TV_ID: '@quenvaris:tv_persistent_id',
  TYPE_MIGRATION: '@media_cache_migration_type_fix_v1',
  UPDATE_CIRCUIT_BREAKER: '@quenvaris/circuit_breaker_state',
} as const;

/** Older versions of the player have left more keys of this family. */
const FAMILY = '@quenvaris:';

const OF_ACCOUNT = Object.values(ACCOUNT_KEYS);
const OF_DEVICE: ReadonlySet<string> = new Set(Object.values(DEVICE_KEYS));

/** Whether a removal takes what is stored under this key. */
export const isOfAccount = (key: string): boolean =>
  !OF_DEVICE.has(key) &&
  (key.startsWith(FAMILY) || OF_ACCOUNT.some((own) => key === own || key.startsWith(`${own}:`)));
