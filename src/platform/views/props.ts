import type { Ref } from 'react';
import type { PressableProps, StyleProp, View, ViewStyle } from 'react-native';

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
  /** Of a file whose content can be replaced: decoded pictures wait for their next showing, under their address. */
  version?: string;
  /**
   * Where a decoded picture may wait for its next showing; the default is "disk". It stays there when its file is
   * replaced: without a `version` that tells of that, "none".
   */
  cachePolicy?: 'none' | 'disk' | 'memory-disk';
  /** In which it appears once it is loaded; the default is at once. */
  fadeInMs?: number;
  accessibilityLabel?: string;
  onLoad?: () => void;
  onError?: (error: Error) => void;
  style?: StyleProp<ViewStyle>;
}

export interface FocusableViewProps extends PressableProps {
  ref?: Ref<View> | undefined;
  isFocusable?: boolean;
  /** Where the focus goes from here, in the place of what lies there. */
  neighbours?: FocusNeighbours | undefined;
}

export type FocusNeighbours = Partial<Record<'up' | 'down' | 'left' | 'right', View | null | undefined>>;

export interface GradientViewProps {
  /** As CSS writes it. */
  gradient: string;
  style?: StyleProp<ViewStyle>;
}
