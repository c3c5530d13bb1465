import { StyleSheet, View } from 'react-native';

import { pageAddress } from '../browser/addresses';
import type { ImageViewProps } from './props';

export function ImageView({
  source,
  fit,
  recyclingKey,
  accessibilityLabel = '',
  onLoad,
  onError,
  style,
}: ImageViewProps) {
  return (
    <View style={[styles.frame, style]}>
      <img
        key={recyclingKey}
        src={pageAddress(source)}
        alt={accessibilityLabel}
        style={{ width: '100%', height: '100%', objectFit: fit }}
        onLoad={() => onLoad?.()}
        onError={() => onError?.(new Error(`The picture could not be shown: ${source}`))}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  // Rounded corners cut the picture too.
  frame: { overflow: 'hidden' },
});
