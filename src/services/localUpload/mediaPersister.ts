/** The folder with the media that phones have sent. What it holds is the local playlist. */
import { guarded } from '../../lib/guarded';
import { errorText } from '../../lib/errorText';
import { device, type NativeServiceEvents } from '../../platform';
import { getLogger } from '../logging/getLogger';
import {
  isPlaylistFull,
  isVideoFile,
  MAX_LOCAL_MEDIAS,
  PLAYLIST_FULL_MESSAGE,
} from '../media/localMediaLimits';
import { describeRejection, MAGIC_HEADER_SIZE, validateUpload } from './uploadValidation';

const log = getLogger('media-persister');

export type UploadReceivedEvent = NativeServiceEvents['localUploadReceived'];

export interface LocalMediaEntry {
  fileName: string;
  uri: string;
  /** In milliseconds; 0 for a file that didn't come from a phone. */
  createdAt: number;
  isVideo: boolean;
}

/** `error` is a text for people. */
export type PersistUploadResult = { ok: true; fileName: string } | { ok: false; error: string };

const { files } = device;

export const LOCAL_MEDIA_DIR = `${files.documentDirectory}local_media/`;
const STORED_NAME = /^upload_\d+_\d+\.[a-z0-9]+$/i;
const UNFINISHED = '.tmp';
/** Enough of a stranger's text for the log. */
const LOGGED_NAME_LENGTH = 64;

export const toFileUri = (path: string): string => (path.startsWith('file://') ? path : `file://${path}`);

export const ensureMediaDir = (): Promise<void> => files.makeDirectory(LOCAL_MEDIA_DIR);

/** Newest first. */
export async function listLocalMedia(): Promise<LocalMediaEntry[]> {
  return ((await completeNames()) ?? [])
    .map((fileName) => ({
      fileName,
      uri: LOCAL_MEDIA_DIR + fileName,
      createdAt: Number(/^upload_(\d+)_/.exec(fileName)?.[1] ?? 0),
      isVideo: isVideoFile(fileName),
    }))
    .sort((one, other) => other.createdAt - one.createdAt);
}

/** Undefined when the disk doesn't answer. */
export const hasLocalMedia = async (): Promise<boolean | undefined> => {
  const names = await completeNames();
  return names && names.length > 0;
};

/** Takes the received file over, or deletes it: nobody else looks after up to 500 MB. */
export async function persistUploadedMedia(upload: UploadReceivedEvent): Promise<PersistUploadResult> {
  try {
    return await store(upload);
  } catch (error) {
    log.error('Falha ao persistir mídia', { error: errorText(error) });
    return { ok: false, error: 'Não foi possível salvar a mídia.' };
  } finally {
    await discardUpload(upload);
  }
}

export async function discardUpload({ tempPath }: Pick<UploadReceivedEvent, 'tempPath'>): Promise<void> {
  await guarded(log.warn, 'Falha ao apagar temporário', () => files.delete(toFileUri(tempPath)));
}

/** True when the file is gone. */
export async function deleteLocalMedia(fileName: string): Promise<boolean> {
  if (!STORED_NAME.test(fileName)) {
    log.warn('Nome de arquivo recusado', { fileName: fileName.slice(0, LOGGED_NAME_LENGTH) });
    return false;
  }
  const isGone = await guarded(log.error, 'Falha ao remover mídia local', async () => {
    await files.delete(LOCAL_MEDIA_DIR + fileName);
    return true;
  });
  return isGone ?? false;
}

/** What a power cut left of a transfer. To be called while none runs. */
export async function deleteUnfinishedMedia(): Promise<void> {
  await guarded(log.warn, 'Falha ao apagar temporário', async () => {
    const unfinished = (await namesInFolder()).filter((name) => name.endsWith(UNFINISHED));
    for (const name of unfinished) await files.delete(LOCAL_MEDIA_DIR + name);
  });
}

const completeNames = (): Promise<string[] | undefined> =>
  guarded(log.error, 'Falha ao listar mídias locais', async () =>
    (await namesInFolder()).filter((name) => !name.endsWith(UNFINISHED)),
  );

async function namesInFolder(): Promise<string[]> {
  const folder = await files.info(LOCAL_MEDIA_DIR);
  return folder.exists ? files.list(LOCAL_MEDIA_DIR) : [];
}

async function store(upload: UploadReceivedEvent): Promise<PersistUploadResult> {
  const { declaredType, declaredName, size } = upload;
  const stored = await listLocalMedia();
  const { length: count } = stored;
  if (isPlaylistFull(count)) {
    log.warn('Upload recusado: playlist cheia', { count, max: MAX_LOCAL_MEDIAS });
    return { ok: false, error: PLAYLIST_FULL_MESSAGE };
  }
  const received = toFileUri(upload.tempPath);
  const verdict = validateUpload(
    declaredType,
    size,
    size > 0 ? await readHeader(received) : new Uint8Array(),
    // A power cut may have set the clock back, and the newest comes first by its name.
    Math.max(Date.now(), 1 + (stored[0]?.createdAt ?? 0)),
  );
  if (!verdict.valid) {
    if (verdict.reason === 'content_mismatch') tellMismatch(declaredType, verdict.detectedMime);
    return { ok: false, error: describeRejection(verdict.reason) };
  }
  const { safeFileName, detectedMime } = verdict;
  await ensureMediaDir();
  await files.move(received, LOCAL_MEDIA_DIR + safeFileName);
  log.info('Mídia local arquivada', {
    fileName: safeFileName,
    mime: detectedMime,
    size,
    declaredName: declaredName.slice(0, LOGGED_NAME_LENGTH),
  });
  return { ok: true, fileName: safeFileName };
}

async function readHeader(path: string): Promise<Uint8Array> {
  const base64 = await files.readBase64(path, { position: 0, length: MAGIC_HEADER_SIZE });
  return Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
}

function tellMismatch(declared: string, detected: string | undefined): void {
  if (detected) log.warn('Upload rejeitado: tipo real diverge do declarado', { declared, detected });
  else log.warn('Upload rejeitado: assinatura desconhecida', { declared });
}
