import { appCapabilities } from '../../services/device/appCapabilities';
import { appSignature } from '../../services/device/appSignature';
import { getLogger } from '../../services/logging/getLogger';
import { interactiveUis } from '../../services/remoteControl/interactiveUi';
import { keyStack } from '../../services/remoteControl/KeyStack';
import {
  isKeyServiceAvailable,
  listenToKeyEvents,
  type TVKeyEvent,
} from '../../services/remoteControl/tvKeyEvents';
import { TVEventMonitor } from '../../services/remoteControl/TVEventMonitor';
import { selectIsBlockingEnabled, useSettingsBlockStore } from '../settingsBlockStore';
import type { TVStoreApi } from '../tv/state';
import { installDebugFunctions } from './debugFunctions';
import { hiddenSequences, openSettingsByTriplePress } from './hiddenSequences';

const log = getLogger('tv-event-monitor');

/** From now on the hidden sequences work, whatever the screen shows. The television's own keys stay blocked. */
export async function startRemoteInput(store: TVStoreApi): Promise<void> {
  const monitor = new TVEventMonitor(hiddenSequences(store), openSettingsByTriplePress);
  keyStack.join(interactiveUis.keys, { isLast: true });
  keyStack.join(monitor, { isLast: true });
  installDebugFunctions(monitor);
  listenToKeyEvents({ onKeyEvent: noteKey });
  useSettingsBlockStore.subscribe(selectIsBlockingEnabled, noteKeyService, { fireImmediately: true });

  const { features, nativeModules } = await appCapabilities.detectCapabilities();
  void appSignature.primeAppSignature();
  const { settingsBlocking, nativeKeyInterception, secretCombos } = features;
  log.info('App capabilities initialized', {
    settingsBlocking,
    nativeKeyInterception,
    secretCombos,
    hasKeyService: nativeModules.tvKeyEvent,
  });
  if (settingsBlocking) await useSettingsBlockStore.getState().initialize();
  else {
    log.warn('Settings blocking NOT available on this build', {
      reason: 'TVKeyEventModule not present',
      workaround: 'Secret combos still work to access settings',
    });
  }
}

function noteKeyService(isBlockingEnabled: boolean): void {
  log.info('Native key event module status', { isAvailable: isKeyServiceAvailable(), isBlockingEnabled });
}

/** Whoever presses such a key and sees nothing happen may call, and the log tells why. */
function noteKey({ keyName, keyCode, isBlocked }: TVKeyEvent): void {
  if (keyStack.hidesKeys) return;
  const { isBlockingEnabled } = useSettingsBlockStore.getState();
  log.debug('Native key event received', { keyName, keyCode, isBlocked, isBlockingEnabled });
  if (!isBlocked) return;
  if (keyName === 'settings') log.info('SETTINGS button blocked - use secret combo to access settings');
  if (keyName === 'tv_input' || keyName === 'guide') log.info(`${keyName.toUpperCase()} button blocked`);
}
