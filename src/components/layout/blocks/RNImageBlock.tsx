/*
 * Draws one picture over the whole frame of its block; the corner radius is scaled here, while the
 * size comes from the fill.
 */
import { StyleSheet } from 'react-native';

import type { ImageBlock } from '../../../services/layout/editorLayoutEngine';
import { CachedPicture } from '../CachedPicture';

export function RNImageBlock({ block, scale }: { block: ImageBlock; scale: number }) {
  const { src, alt, objectFit, borderRadius, opacity } = block.props;
  if (src === '') return null;
  return (
    <CachedPicture
      url={src}
      fit={objectFit}
      label={alt}
      style={[StyleSheet.absoluteFill, { borderRadius: borderRadius * scale, opacity }]}
    />
  );
}
