import { withoutAbsent } from '../../lib/withoutAbsent';
import { device } from '../../platform';
import { collectNativeModuleFlags } from './appCapabilities';

/** What this build on this device can do, as the server reads it. */
export interface TVFeatures {
  audio_control: boolean;
  price_table: boolean;
  video_playback: boolean;
  image_display: boolean;
  orientation: boolean;
  screenshot: boolean;
  native_key_interception: boolean;
  usb_media: boolean;
  native_app_update: boolean;
  remote_terminal: boolean;
  local_media_upload: boolean;
  native_watchdog: boolean;
  radio: boolean;
  narrationSync: boolean;
  app_version?: string;
  native_app_version?: string;
  runtime_version?: string;
  update_id?: string;
  /** ISO 8601. */
  reported_at: string;
}

export function collectTVFeatures(): TVFeatures {
  const modules = collectNativeModuleFlags();
  return {
    audio_control: true,
    price_table: true,
    video_playback: true,
    image_display: true,
    orientation: true,
    screenshot: modules.pixelCopyScreenshot,
    native_key_interception: modules.tvKeyEvent,
    usb_media: modules.usbStorage,
    native_app_update: modules.nativeUpdate,
    remote_terminal: modules.remoteAdb,
    local_media_upload: modules.localUploadServer,
    native_watchdog: modules.appHeartbeat,
    radio: true,
    narrationSync: true,
    ...withoutAbsent({
      app_version: device.build.logicVersion,
      native_app_version: device.build.nativeVersion,
      runtime_version: device.updater.runtimeVersion,
      update_id: device.updater.updateId,
    }),
    reported_at: new Date().toISOString(),
  };
}
