import { guarded } from '../../lib/guarded';
import { device, type Intents } from '../../platform';
import { getLogger } from '../logging/getLogger';
import {
  clearIntentionalSystemActivity,
  leaveFor,
  markIntentionalSystemActivity,
} from '../supervision/systemSettingsLauncher';

const log = getLogger('network-config-service');

/** Somebody types a password there with a remote control. Who comes back earlier needs it no longer. */
const VISIT_MS = 900_000;

/** The system's own screens for what the player can't or mustn't do itself. Each tells whether one was opened. */
export class SettingsScreens {
  constructor(private readonly intents: Intents = device.intents) {}

  readonly launchSystemActivity = async (
    attempts: readonly (() => Promise<void>)[],
    label: string,
  ): Promise<boolean> => {
    markIntentionalSystemActivity(VISIT_MS);
    for (const attempt of attempts) {
      const isOpened = await guarded(log.debug, `${label}: attempt failed, trying next`, async () => {
        await attempt();
        return true;
      });
      if (!isOpened) continue;
      log.info(`${label} opened`);
      return true;
    }
    clearIntentionalSystemActivity();
    log.error(`Could not open ${label} — all intents failed`);
    return false;
  };

  readonly openWifiSettings = (): Promise<boolean> =>
    this.launchSystemActivity(
      [
        () => this.start('WIFI_SETTINGS'),
        () => this.start('WIRELESS_SETTINGS'),
        () => this.start('SETTINGS'),
      ],
      'WiFi Settings',
    );

  readonly openLocationSettings = (): Promise<boolean> =>
    this.launchSystemActivity(
      [() => this.start('LOCATION_SOURCE_SETTINGS'), () => this.intents.openOwnSettings()],
      'Location Settings',
    );

  /** Where the player's permissions are. */
  readonly openOwnSettings = (): Promise<boolean> =>
    this.launchSystemActivity([() => this.intents.openOwnSettings()], 'App Settings');

  readonly openAirplaneModeSettings = (): Promise<boolean> =>
    this.launchSystemActivity(
      [() => this.start('AIRPLANE_MODE_SETTINGS'), () => this.intents.openOwnSettings()],
      'Airplane Mode Settings',
    );

  readonly openWifiIpSettings = async (): Promise<boolean> =>
    (await this.launchSystemActivity([() => this.start('WIFI_IP_SETTINGS')], 'WiFi IP Settings')) ||
    this.openWifiSettings();

  private start(name: string): Promise<void> {
    return leaveFor(`android.settings.${name}`, { intents: this.intents });
  }
}
