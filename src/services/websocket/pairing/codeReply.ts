import { EVENT } from '../../../constants/events';
import { asText, type JsonObject } from '../../../lib/records';
import { isValidPairingCode } from './isValidPairingCode';

export type CodeReply = { code: string } | { error: string };

const REGISTRATION_REPLIES: ReadonlySet<string> = new Set([
  EVENT.TV_REGISTER_RESPONSE,
  EVENT.TV_CODE_REGISTER_RESPONSE,
  EVENT.TV_PAIRING_TOKEN,
]);

/** What a frame answers to the request for a code; null when it has nothing to do with one. */
export function readCodeReply(type: string, data: JsonObject): CodeReply | null {
  const { authCode, code, pairingCode, success, error } = data;

  if (REGISTRATION_REPLIES.has(type)) {
    const given = authCode || code || pairingCode;
    if (isValidPairingCode(given)) return { code: given };
    if (given || success === true) {
      return { error: 'Código de pareamento não recebido do servidor. Verifique a conexão.' };
    }
    return { error: asText(error) ?? 'Backend rejeitou o registro da TV' };
  }

  if (type === EVENT.SUCCESS && authCode) {
    return isValidPairingCode(authCode)
      ? { code: authCode }
      : { error: 'Código inválido na resposta de registro' };
  }

  // Many messages carry this field, so only the form that the server issues today will do.
  if (pairingCode) {
    return typeof pairingCode === 'string' && /^[0-9]{6}$/.test(pairingCode)
      ? { code: pairingCode }
      : { error: 'Código inválido em resposta do servidor' };
  }
  return null;
}
