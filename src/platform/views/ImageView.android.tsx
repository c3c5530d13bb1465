import { Image } from 'expo-image';
import { StyleSheet, View } from 'react-native';

import type { ImageViewProps } from './props';
import { versionedAddress } from './versionedAddress';

export function ImageView({
  source,
  fit,
  recyclingKey,
  version,
  cachePolicy = 'disk',
  fadeInMs = 0,
  accessibilityLabel,
  onLoad,
  onError,
  style,
}: ImageViewProps) {
  return (
    <View style={[styles.frame, style]}>
      <Image
        source={{ uri: versionedAddress(source, version) }}
        contentFit={fit}
        recyclingKey={recyclingKey ?? null}
        cachePolicy={cachePolicy}
        transition={fadeInMs || null}
        allowDownscaling
        alt={accessibilityLabel ?? ''}
        onLoad={() => onLoad?.()}
        onError={({ error }) => onError?.(new Error(error))}
        style={styles.picture}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  // Rounded corners cut the picture too.
  frame: { overflow: 'hidden' },
  picture: { width: '100%', height: '100%' },
});
