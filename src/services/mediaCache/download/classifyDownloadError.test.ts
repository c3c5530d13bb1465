import { expect, test } from 'vitest';

import { classifyDownloadError } from './classifyDownloadError';

test.each([
  ['Download falhou com status HTTP 404 (1 URL(s), SEM FALLBACK)', 'HTTP_404', true],
  ['MD5 checksum mismatch: expected a, got b (HTTP 404)', 'MD5_MISMATCH', true],
  ['Erro: Download timeout (HTTP 504)', 'DOWNLOAD_TIMEOUT', false],
  ['http_504', 'HTTP_5XX', false],
  ['HTTP 4041', 'UNKNOWN', false],
  ['HTTP 099', 'UNKNOWN', false],
  ['ENOSPC: no space left on device, write', 'STORAGE_FULL', true],
  ['NETWORK request failed', 'NETWORK_ERROR', false],
  ['Size mismatch: expected 8, got 4', 'UNKNOWN', false],
])('"%s" is %s', (message, code, isPermanent) => {
  expect(classifyDownloadError(new Error(message))).toEqual({ code, isPermanent });
});
