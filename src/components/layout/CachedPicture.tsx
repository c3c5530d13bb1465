import { useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { useCachedImageSource } from '../../hooks/layout/useCachedImageSource';
import { ImageView, type ImageViewProps } from '../../platform/views';
import { getDeviceCapability } from '../../services/device/deviceCapability';

interface CachedPictureProps {
  url: string;
  fit: ImageViewProps['fit'];
  label?: string;
  /** Called for each picture when it can be seen. */
  onSeen?: () => void;
  style?: StyleProp<ViewStyle>;
}

/** A picture of a layout. The one before it stays until it can be seen: no empty frame when a block turns. */
export function CachedPicture({ url, fit, label, onSeen, style }: CachedPictureProps) {
  const source = useCachedImageSource(url);
  const wanted = source && { ...source, key: `${url} ${source.uri}` };
  const [seen, setSeen] = useState(wanted);
  const layers = wanted?.key === seen?.key ? [wanted] : [seen, wanted];
  return (
    <View style={[styles.frame, style]}>
      {layers.map(
        (layer) =>
          layer && (
            <ImageView
              key={layer.key}
              source={layer.uri}
              fit={fit}
              recyclingKey={layer.key}
              cachePolicy={getDeviceCapability().imageCachePolicy}
              {...(label && { accessibilityLabel: label })}
              onLoad={() => {
                setSeen(layer);
                onSeen?.();
              }}
              onError={layer.onError}
              // Decoded all the same, and then there at once.
              style={[StyleSheet.absoluteFill, layer.key !== seen?.key && styles.loading]}
            />
          ),
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { overflow: 'hidden' },
  loading: { opacity: 0 },
});
