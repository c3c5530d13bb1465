import type { StyleProp, ViewStyle } from 'react-native';

import type { VideoPlayer } from '../players';

export interface VideoViewProps {
  /** One that the device's `videoPlayers` made. */
  player: VideoPlayer;
  style?: StyleProp<ViewStyle>;
}

export interface ImageViewProps {
  /** A `file://` URI or a public address. */
  source: string;
  fit: 'contain' | 'cover' | 'fill';
  /** A view that gets another key never shows the picture before. */
  recyclingKey?: string;
  /** Under which a decoded picture waits for its next showing; the default is its source. */
  cacheKey?: string;
  /** Where a decoded picture may wait for its next showing; the default is "disk". */
  cachePolicy?: 'disk' | 'memory-disk';
  accessibilityLabel?: string;
  onLoad?: () => void;
  onError?: (error: Error) => void;
  style?: StyleProp<ViewStyle>;
}
