import { expect, test } from 'vitest';

import { readCodeReply, type CodeReply } from './codeReply';

const NOT_RECEIVED = { error: 'Código de pareamento não recebido do servidor. Verifique a conexão.' };
const INVALID = { error: 'Código inválido em resposta do servidor' };

test.each<[string, Record<string, unknown>, CodeReply | null]>([
  ['tv_register_response', { success: false, code: '123456' }, { code: '123456' }],
  ['tv_register_response', { pairingCode: 'aBc1' }, { code: 'aBc1' }],
  ['tv_code_register_response', { success: true }, NOT_RECEIVED],
  ['tv_code_register_response', { authCode: 'ab-12' }, NOT_RECEIVED],
  ['tv_register_response', { error: 'TV bloqueada' }, { error: 'TV bloqueada' }],
  ['tv_pairing_token', { success: false }, { error: 'Backend rejeitou o registro da TV' }],
  ['success', { authCode: '123456' }, { code: '123456' }],
  ['success', { authCode: 'abc' }, { error: 'Código inválido na resposta de registro' }],
  ['pairing_code_updated', { pairingCode: '123456' }, { code: '123456' }],
  ['pairing_code_updated', { pairingCode: 'abcd' }, INVALID],
  ['pairing_code_updated', { pairingCode: '١٢٣٤٥٦' }, INVALID],
  ['medias_updated', { code: '123456' }, null],
])('a "%s" with %o answers %o', (type, data, expected) => {
  expect(readCodeReply(type, data)).toEqual(expected);
});
