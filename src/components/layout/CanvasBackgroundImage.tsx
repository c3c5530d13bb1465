/*
 * Stretches a cached picture over its parent's whole area, behind no margins.
 */
import { StyleSheet } from 'react-native';

import { CachedPicture } from './CachedPicture';

export function CanvasBackgroundImage({ url }: { url: string }) {
  return <CachedPicture url={url} fit="cover" style={StyleSheet.absoluteFill} />;
}
