import type { ImageProps } from 'expo-image';
import { useEffect, useRef } from 'react';

/** What is in each file now, by its path. */
export const files = new Map<string, string>();

/** Also a restart leaves it there. */
const decoded = new Map<string, string>();

/** Pictures that were asked for to be stretched. Some televisions lack the memory for one of a good camera. */
export const decodedWhole = new Set<string>();

/** As the module does, it keeps what it has decoded under the address, and knows a file by no other name. */
export function Image({ source, cachePolicy, contentFit, onLoad }: ImageProps) {
  const { uri = '' } = source as { uri?: string };
  const path = decodeURI(new URL(uri).pathname);
  const picture = decoded.get(uri) ?? files.get(path) ?? '';
  if (cachePolicy !== 'none') decoded.set(uri, picture);
  const loaded = useRef('');
  useEffect(() => {
    if (loaded.current === uri) return;
    loaded.current = uri;
    // How it is to lie in its frame counts when it is loaded, and not when that changes later.
    if (contentFit === 'fill') decodedWhole.add(path);
    onLoad?.({} as Parameters<NonNullable<typeof onLoad>>[0]);
  });
  return <span title={contentFit ?? ''}>{picture}</span>;
}
