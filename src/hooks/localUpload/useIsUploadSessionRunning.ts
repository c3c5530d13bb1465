import { useSyncExternalStore } from 'react';

import { localUploadSession } from '../../services/localUpload/localUploadSession';

/** Whether a phone may be about to send something. */
export function useIsUploadSessionRunning(): boolean {
  return useSyncExternalStore(subscribe, isRunning);
}

const subscribe = (listener: () => void) => localUploadSession.subscribe(listener);

function isRunning(): boolean {
  const { state } = localUploadSession.getSnapshot();
  return state === 'awaiting_code' || state === 'authorized';
}
