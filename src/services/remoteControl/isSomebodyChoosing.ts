import { localUploadSession } from '../localUpload/localUploadSession';
import { CHOICE_UI, interactiveUis } from './interactiveUi';

/**
 * Somebody answers what the screen is for, or sends it something from a phone: a restart that can wait waits for that.
 * Both end by themselves when nobody is there.
 */
export const isSomebodyChoosing = (): boolean =>
  interactiveUis.active().includes(CHOICE_UI) || localUploadSession.isRunning();
