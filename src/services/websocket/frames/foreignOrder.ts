import { EVENT } from '../../../constants/events';
import { asRecord } from '../../../lib/records';

/** The server's orders, and what the log says of one that is meant for another screen. */
const TEXTS: ReadonlyMap<string, string> = new Map([
  [EVENT.TV_CODE_AUTHENTICATE, 'tv_code_authenticate para outro tvId - ignorando'],
  // A removal in vain costs somebody a drive to the shop; one that is missed comes with the next refused login.
  [EVENT.TV_REMOVE_REQUEST, 'comando para outra TV - ignorando'],
  [EVENT.TV_UNPAIRED, 'comando para outra TV - ignorando'],
  [EVENT.MEDIAS_UPDATED, 'medias_updated para outra TV - ignorando'],
  [EVENT.PLAYLIST_SYNC, 'medias_updated para outra TV - ignorando'],
  [EVENT.PLAYLIST_UPDATED, 'playlist_updated para outra TV - ignorando'],
  [EVENT.MEDIA_STATUS_UPDATE, 'media_status_update para outra TV - ignorando'],
  [EVENT.MEDIA_CONTROL, 'media_control para outra TV - ignorando'],
  [EVENT.MEDIA_COMMAND, 'media_control para outra TV - ignorando'],
  [EVENT.AUDIO_CONTROL, 'audio_control para outra TV - ignorando'],
  [EVENT.RADIO_CONFIG_UPDATE, 'radio_config_update para outra TV - ignorando'],
  [EVENT.ORIENTATION_CHANGE_REQUEST, 'orientation_change para outra TV - ignorando'],
  [EVENT.SCREENSHOT_REQUEST, 'screenshot_request para outra TV - ignorando'],
  [EVENT.SCREEN_LOCK_REQUEST, 'comando para outra TV - ignorando'],
  [EVENT.SCREEN_UNLOCK_REQUEST, 'comando para outra TV - ignorando'],
  [EVENT.START_STREAMING, 'comando para outra TV - ignorando'],
  [EVENT.TV_OP_REQUEST, 'tv_op_request para outra TV - ignorando'],
  [EVENT.TV_MAINTENANCE_MODE, 'tv_maintenance_mode para outra TV - ignorando'],
  [EVENT.PRICE_TABLE_UPDATED, 'Price table update para outra TV - ignorando'],
  [EVENT.CONFIG_MODE_CHANGED, 'Config mode change para outra TV - ignorando'],
  [EVENT.TV_LAYOUT_UPDATED, 'Layout update para outra TV — ignorando'],
]);

/**
 * The log's text when a message is an order, which must name no other screen in its data either, whatever its envelope says;
 * null for everything else.
 */
export function foreignOrderText(type: string, data: unknown): string | null {
  const order = type.toLowerCase();
  // By this greeting a screen that reconnects learns the id under which the server knows it.
  const tellsId = order === EVENT.TV_CODE_AUTHENTICATE && asRecord(data)['isReconnection'] === true;
  return tellsId ? null : (TEXTS.get(order) ?? null);
}
