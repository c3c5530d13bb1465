/** They tell the next start that it follows a prepared restart. The second holds milliseconds since the epoch. */
export const POST_RELOAD_KEY = '@quenvaris:post_ota_reload';
export const RELOAD_TIME_KEY = '@quenvaris:last_reload_timestamp';
