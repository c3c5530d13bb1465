/** What the log, which is uploaded, may say of the frames that the server sends. */
import { EVENT } from '../../../constants/events';
import { asRecord } from '../../../lib/records';
import { parseAuthTokenResponse } from '../../auth/authTokenResponse';
import { extractMessageTvId, normalizeMessageType } from './incomingFrame';
import type { IncomingMessage } from '../socketTypes';
import { withoutSecrets } from '../../logging/withoutSecrets';

const PREVIEW_LENGTH = 200;

/** The beginning of a frame that can't be understood, without the secrets that it may carry. */
export function framePreview(raw: string): string {
  return withoutSecrets(raw.slice(0, PREVIEW_LENGTH));
}

/** The few messages that change a screen's course leave a line of their own; null for all others. */
export function summarizeMessage(
  { type, data }: IncomingMessage,
  isCodeAwaited: boolean,
): Record<string, unknown> | null {
  const { success, authCode, code, action, mediaId, media_id } = asRecord(data);
  switch (normalizeMessageType(type)) {
    case EVENT.TV_CODE_AUTHENTICATE:
      return {
        success: Boolean(success),
        grantsAccess: parseAuthTokenResponse(data) !== null,
        tvId: extractMessageTvId(data),
      };
    case EVENT.TV_REGISTER_RESPONSE:
      return { success: Boolean(success), code: authCode ?? code };
    case EVENT.SUCCESS:
      return authCode && isCodeAwaited ? { code: authCode } : null;
    case EVENT.MEDIA_CONTROL:
      return { action, mediaId: mediaId ?? media_id };
    default:
      return null;
  }
}
