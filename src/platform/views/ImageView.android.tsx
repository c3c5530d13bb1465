import { Image } from 'expo-image';
import { useState } from 'react';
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
  const address = versionedAddress(source, version);
  const [loaded, setLoaded] = useState<string>();
  return (
    <View style={[styles.frame, style]}>
      <Image
        source={{ uri: address }}
        // The platform decodes the whole of a picture that it is to stretch. One that it has, it stretches as it is.
        contentFit={fit === 'fill' && loaded !== address ? 'cover' : fit}
        recyclingKey={recyclingKey ?? null}
        cachePolicy={cachePolicy}
        transition={fadeInMs || null}
        allowDownscaling
        alt={accessibilityLabel ?? ''}
        onLoad={() => {
          setLoaded(address);
          onLoad?.();
        }}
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
