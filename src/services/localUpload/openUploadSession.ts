import { guarded } from '../../lib/guarded';
import { device } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { buildUploadPageHtml } from './localUploadPage';
import { localUploadSession } from './localUploadSession';
import { localUploadTransport } from './localUploadTransport';
import { deleteUnfinishedMedia } from './mediaPersister';
import { MAX_UPLOAD_BYTES } from './uploadLimits';

const log = getLogger('use-upload-session');

/** For everything else that the player writes: a full disk stops all of it. */
const RESERVED_BYTES = 200 * 1024 ** 2;
const PHOTO_BYTES = 20 * 1024 ** 2;

// There is one server, and only one who knows whether it runs.
const transport = localUploadTransport.createNativeTransport();

/** Starts a session on a server that knows its page and its limits. `isWanted` is asked once that is done. */
export async function openUploadSession(isWanted: () => boolean): Promise<void> {
  localUploadSession.configureTransport(transport);
  // The window of the session before would let a file in without a code.
  await localUploadTransport.setUploadAuthorized(false);
  await localUploadTransport.setPageHtml(buildUploadPageHtml(localUploadSession.getMaxAttempts()));
  await localUploadTransport.setMaxUploadBytes(await sparedBytes());
  await deleteUnfinishedMedia();
  if (isWanted()) await localUploadSession.start();
}

/** A photo may come also when less is free, as long as it leaves half of that. */
async function sparedBytes(): Promise<number> {
  const free =
    (await guarded(log.debug, 'Espaço livre desconhecido', () => device.files.freeSpace())) ?? Infinity;
  const spared = Math.max(free - RESERVED_BYTES, Math.min(PHOTO_BYTES, free / 2));
  return Math.floor(Math.min(MAX_UPLOAD_BYTES, spared));
}
