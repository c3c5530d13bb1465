import { toHex } from '../../lib/toHex';

const MIN_PLAUSIBLE_APK_BYTES = 1_000_000;

interface DownloadAnswer {
  status: number;
  contentType: string | null;
  /** On the disk. */
  size: number;
}

/** Why the answer can't be the package, or null when it can: portals and proxies answer in the server's place. */
export function evaluateDownloadResponse(answer: DownloadAnswer): string | null {
  const { status, contentType, size } = answer;
  if (status >= 400) return `servidor recusou o download (HTTP ${status}) — não é corrupção de bytes`;
  const type = (contentType ?? '').split(';')[0]?.trim().toLowerCase() ?? '';
  if (/json|html|^text\//.test(type)) {
    return `resposta não-APK (content-type "${type}") — provável página de erro/login do proxy`;
  }
  if (size < MIN_PLAUSIBLE_APK_BYTES) {
    return `arquivo pequeno demais para um APK (${size} bytes) — download incompleto/erro`;
  }
  return null;
}

/** Lower-case hexadecimal of a digest that comes in that form or in Base64; null when it is neither. */
export function normalizeMd5(text: string | null | undefined): string | null {
  const digest = text?.trim() ?? '';
  if (/^[\da-f]{32}$/i.test(digest)) return digest.toLowerCase();
  if (!/^[A-Za-z\d+/]{22}={0,2}$/.test(digest)) return null;
  const bytes = Uint8Array.from(atob(digest.slice(0, 22) + '=='), (character) => character.charCodeAt(0));
  return toHex(bytes);
}

export function md5Equals(a: string | null | undefined, b: string | null | undefined): boolean {
  const digest = normalizeMd5(a);
  return digest !== null && digest === normalizeMd5(b);
}
