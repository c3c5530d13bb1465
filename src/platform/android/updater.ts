import * as Updates from 'expo-updates';
import Restart from 'react-native-restart';

import type { PendingUpdate, UpdateManifest, Updater } from '../updater';
import { answerOf } from './answerOf';

const CHECK_TIMEOUT_MS = 60_000;
const FETCH_TIMEOUT_MS = 600_000;

export const androidUpdater: Updater = {
  isEnabled: Updates.isEnabled,
  isEmbeddedLaunch: Updates.isEmbeddedLaunch,
  channel: Updates.channel,
  runtimeVersion: Updates.runtimeVersion,
  updateId: Updates.updateId,
  manifest: toManifest(Updates.manifest),
  async check() {
    const { isAvailable, manifest, reason } = await answerOf(
      'checkForUpdate',
      Updates.checkForUpdateAsync(),
      CHECK_TIMEOUT_MS,
    );
    if (isAvailable) return { isAvailable, manifest: toManifest(manifest) };
    return { isAvailable, ...(reason && { reason }) };
  },
  async fetch() {
    const { isNew, manifest } = await answerOf('fetchUpdate', Updates.fetchUpdateAsync(), FETCH_TIMEOUT_MS);
    return isNew ? { isNew, manifest: toManifest(manifest) } : { isNew };
  },
  // The updater's own way stays in the process, where it can't take back an update that fails.
  reload: async () => Restart.restart(),
  get pending() {
    return toPending(Updates.latestContext);
  },
  subscribe(listener) {
    const subscription = Updates.addUpdatesStateChangeListener(({ context }) => listener(toPending(context)));
    return () => subscription.remove();
  },
};

function toPending(context: Updates.UpdatesNativeStateMachineContext): PendingUpdate {
  const manifest = context.downloadedManifest ?? context.latestManifest;
  return {
    isAvailable: context.isUpdateAvailable,
    isPending: context.isUpdatePending,
    ...(manifest && { available: toManifest(manifest) }),
  };
}

function toManifest(manifest: Partial<Updates.Manifest>): UpdateManifest {
  const { id } = manifest;
  const createdAt = 'createdAt' in manifest ? manifest.createdAt : undefined;
  const version = 'extra' in manifest ? manifest.extra?.expoClient?.version : undefined;
  // The running one's is told in small letters, whatever the server writes.
  return {
    ...(id && { id: id.toLowerCase() }),
    ...(createdAt && { createdAt }),
    ...(version && { version }),
  };
}
