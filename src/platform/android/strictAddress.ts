/**
 * An address as the platform's strictest reader takes it, which refuses what everybody else puts right: a space, a bracket
 * or a stray "%" in a file's name.
 */
export function strictAddress(url: string): string {
  const [, host = '', rest = url] = /^([^/]*\/\/[^/?#]*)(.*)$/s.exec(url) ?? [];
  return host + rest.replace(/%(?![\da-f]{2})|[^!-~]|["<>[\\\]^`{|}]/giu, encodeURIComponent);
}
