import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { pageAddress } from '../browser/addresses';
import type { ImageViewProps } from './props';
import { versionedAddress } from './versionedAddress';

export function ImageView({
  source,
  fit,
  recyclingKey,
  version,
  fadeInMs = 0,
  accessibilityLabel = '',
  onLoad,
  onError,
  style,
}: ImageViewProps) {
  // A browser draws what has come of a picture; a television, the whole one.
  const [isHidden, setHidden] = useState(true);
  return (
    <View style={[styles.frame, style]}>
      <img
        key={recyclingKey}
        src={pageAddress(versionedAddress(source, version))}
        alt={accessibilityLabel}
        style={{
          width: '100%',
          height: '100%',
          objectFit: fit,
          opacity: isHidden ? 0 : 1,
          ...(fadeInMs > 0 && { transition: `opacity ${fadeInMs}ms` }),
        }}
        onLoad={() => {
          setHidden(false);
          onLoad?.();
        }}
        onError={() => onError?.(new Error(`The picture could not be shown: ${source}`))}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  // Rounded corners cut the picture too.
  frame: { overflow: 'hidden' },
});
