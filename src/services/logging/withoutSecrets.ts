/**
 * Masks what no log line may hold in a text that quotes a frame, whole or cut short: tokens, and the marks by which
 * the server knows a screen and its device. Frames quote one another, so that any number of backslashes may stand
 * before a quotation mark.
 */
export function withoutSecrets(text: string): string {
  return text.replace(NESTED_SECRET, '$1***').replace(SECRET, '$1***').replace(JWT, '***');
}

const NAME = String.raw`(?:token|tv_?id|device_?bind|platform_?id|android_?id)[^"'\\:=]{0,30}\\*["']\s*:\s*`;

const SECRET = new RegExp(String.raw`(${NAME}\\*["'])(?:[^"'\\]|\\+[^"'\\])*`, 'gi');

/** Where such an object ends can't be told from a text that may be cut: it hides the rest. */
const NESTED_SECRET = new RegExp(String.raw`(${NAME})[{[].*`, 'gis');

/** Whatever it is called. */
const JWT = /\beyJ[\w-]+(?:\.[\w-]*)*/g;
