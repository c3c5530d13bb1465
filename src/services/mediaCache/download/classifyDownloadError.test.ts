import { expect, test } from 'vitest';

import { classifyDownloadError } from './classifyDownloadError';

test.each([
  ['Download falhou com status HTTP 404 (1 URL(s), SEM FALLBACK)', undefined, 'HTTP_404', true],
  ['MD5 checksum mismatch: expected a, got b', 404, 'MD5_MISMATCH', true],
  ['Erro: Download timeout (HTTP 504)', undefined, 'DOWNLOAD_TIMEOUT', false],
  ['http_504', undefined, 'HTTP_5XX', false],
  ['HTTP 4041', undefined, 'UNKNOWN', false],
  ['HTTP 099', undefined, 'UNKNOWN', false],
  ['ENOSPC: no space left on device, write', undefined, 'STORAGE_FULL', true],
  ['NETWORK request failed', undefined, 'NETWORK_ERROR', false],
  ['Size mismatch: expected 8, got 4', undefined, 'UNKNOWN', false],
])('"%s" with status %s is %s', (message, status, code, isPermanent) => {
  expect(classifyDownloadError(new Error(message), status)).toEqual({ code, isPermanent });
});
