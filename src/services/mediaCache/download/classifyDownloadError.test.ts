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
  ['read ECONNRESET', 'NETWORK_ERROR', false],
  // As televisions put it.
  ['write failed: ENOSPC (No space left on device)', 'STORAGE_FULL', true],
  ['Unable to resolve host "media.quenvaris.com": No address', 'NETWORK_ERROR', false],
  ['Failed to connect to /10.0.0.1:443', 'NETWORK_ERROR', false],
  ['unexpected end of stream', 'NETWORK_ERROR', false],
  ['Read timed out', 'DOWNLOAD_TIMEOUT', false],
  ['Size mismatch: expected 8, got 4', 'UNKNOWN', false],
])('"%s" is %s', (message, code, isPermanent) => {
  expect(classifyDownloadError(new Error(message))).toEqual({ code, isPermanent });
});
