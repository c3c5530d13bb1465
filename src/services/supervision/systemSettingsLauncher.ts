import { guarded } from '../../lib/guarded';
import { typedGlobal } from '../../lib/typedGlobal';
import { device } from '../../platform';
import { enterMaintenanceMode, exitMaintenanceMode } from '../deviceControl/maintenanceMode';
import { getLogger } from '../logging/getLogger';
import {
  clearIntentionalSystemActivity,
  markIntentionalSystemActivity,
  subscribeAppLifecycle,
} from './appLifecycle';

export { clearIntentionalSystemActivity, markIntentionalSystemActivity };

const log = getLogger('SystemSettings');

/** Televisions differ in which of them they have. */
const ACTIONS = [
  'android.settings.SETTINGS',
  'android.settings.TV_SETTINGS',
  'android.settings.SYSTEM_SETTINGS',
  'android.settings.HOME_SETTINGS',
];
/** Android's NEW_TASK, CLEAR_TOP and RESET_TASK_IF_NEEDED. */
const LAUNCH_FLAGS = 0x14200000;

/**
 * Settles once the player has left for a screen of the system, and rejects when there is no such screen. The system
 * itself answers when the visit ends, which may be tomorrow.
 */
export async function leaveFor(action: string, { flags = 0, intents = device.intents } = {}): Promise<void> {
  let stopListening = () => undefined as void;
  const left = new Promise<void>((resolve) => {
    stopListening = subscribeAppLifecycle(({ phase }) => {
      if (phase !== 'foreground') resolve();
    });
  });
  // The system can lose the end of a visit, and then refuses all later ones in this way.
  const visit = intents.startActivity(action, { flags }).catch(() => intents.sendIntent(action));
  try {
    await Promise.race([visit, left]);
  } finally {
    stopListening();
  }
}

/** Lets a technician into the settings; true when one of their screens has opened. */
export async function openSystemSettings(): Promise<boolean> {
  markIntentionalSystemActivity();
  enterMaintenanceMode({ source: 'combo', reason: 'open_system_settings' });
  if ((await openFirst()) || (await openOwn())) return true;
  clearIntentionalSystemActivity();
  exitMaintenanceMode('open_system_settings_failed');
  return false;
}

async function openFirst(): Promise<boolean> {
  for (const action of ACTIONS) {
    log.info('Trying to launch settings intent', { action, flags: LAUNCH_FLAGS });
    const isOpen = await guarded(
      (message, context) => log.info(message, { ...context, action }),
      'Intent action failed, trying next',
      async () => {
        await leaveFor(action, { flags: LAUNCH_FLAGS });
        return true;
      },
    );
    if (isOpen) return true;
  }
  return false;
}

/** The application's own page in the settings, from which the others can be reached. */
async function openOwn(): Promise<boolean> {
  const isOpen = await guarded(log.error, 'No settings screen could be opened', async () => {
    await device.intents.openOwnSettings();
    return true;
  });
  return isOpen === true;
}

typedGlobal.openSystemSettings = openSystemSettings;
