/*
 * Shows one picture of a list at a time; the hook gives the index, and the list's length decides
 * whether it turns by itself.
 */
import { StyleSheet } from 'react-native';

import { usePlaylistRotationRN } from '../../../hooks/layout/usePlaylistRotationRN';
import { type ImagePlaylistBlock, shouldAutoPlay } from '../../../services/layout/editorLayoutEngine';
import { CachedPicture } from '../CachedPicture';

export function RNImagePlaylistBlock({ block }: { block: ImagePlaylistBlock }) {
  const { mediaUrls, intervalMs, objectFit } = block.props;
  const index = usePlaylistRotationRN(mediaUrls.length, intervalMs, shouldAutoPlay(mediaUrls.length));
  // Undefined for an empty list, which draws nothing.
  const url = mediaUrls[index];
  return url ? <CachedPicture url={url} fit={objectFit} style={StyleSheet.absoluteFill} /> : null;
}
