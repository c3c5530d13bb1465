import { getLogger } from '../logging/getLogger';
import { CODE_LENGTH } from './localUploadAccessCode';
import { localUploadSession } from './localUploadSession';
import { localUploadTransport } from './localUploadTransport';
import { discardUpload, type PersistUploadResult, type UploadReceivedEvent } from './mediaPersister';
import { describeRejection, isAllowedMime } from './uploadValidation';

const log = getLogger('use-upload-session');

export type StoreUpload = (upload: UploadReceivedEvent) => Promise<PersistUploadResult>;

/** Ends the session with the file that it was for. `tellError` gets a text for people when the file isn't taken. */
export async function receiveUpload(
  upload: UploadReceivedEvent,
  store: StoreUpload,
  tellError: (text: string) => void,
): Promise<void> {
  const claim = localUploadSession.claim(upload);
  if (claim === 'known') return;
  // After a stranger's file, the phone that has given the code may still send its own.
  await localUploadTransport.setUploadAuthorized(localUploadSession.canAcceptUpload());
  if (claim === 'refused') {
    log.warn('Arquivo recebido fora de uma sessão autorizada — descartado', { size: upload.size });
    await discardUpload(upload);
    return;
  }
  const refuse = async (text: string) => {
    tellError(text);
    await localUploadSession.stop('error');
  };
  const { declaredType, declaredName } = upload;
  if (!isAllowedMime(declaredType)) {
    log.warn('Upload rejeitado: MIME fora da whitelist', { declaredType });
    await refuse(describeRejection('mime_not_allowed'));
    await discardUpload(upload);
    return;
  }
  const result = await store({ ...upload, declaredName: declaredName.slice(CODE_LENGTH) });
  if (result.ok) {
    await localUploadSession.completeUpload(result.fileName || 'mídia');
  } else {
    log.warn('Falha ao persistir mídia', { error: result.error });
    await refuse(result.error || 'Falha ao salvar a mídia');
  }
}
