import type { ImageProps } from 'expo-image';

/** What is in each file now, by its path. */
export const files = new Map<string, string>();

/** Also a restart leaves it there. */
const decoded = new Map<string, string>();

/** As the module does, it keeps what it has decoded under the address, and knows a file by no other name. */
export function Image({ source, cachePolicy }: ImageProps) {
  const { uri = '' } = source as { uri?: string };
  const path = decodeURI(new URL(uri).pathname);
  const picture = decoded.get(uri) ?? files.get(path) ?? '';
  if (cachePolicy !== 'none') decoded.set(uri, picture);
  return <span>{picture}</span>;
}
