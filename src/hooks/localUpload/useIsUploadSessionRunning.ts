import { useSyncExternalStore } from 'react';

import { localUploadSession } from '../../services/localUpload/localUploadSession';

/** Whether a phone may be about to send something. */
export const useIsUploadSessionRunning = (): boolean =>
  useSyncExternalStore(subscribe, localUploadSession.isRunning);

const subscribe = (listener: () => void) => localUploadSession.subscribe(listener);
