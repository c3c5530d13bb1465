import { useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';

import { BrowserVideoPlayer } from '../browser/BrowserVideoPlayer';
import type { VideoViewProps } from './props';

/** Shows the player's own element, so that a film goes on when its view is replaced. */
export function VideoView({ player, style }: VideoViewProps) {
  const frame = useRef<View>(null);
  useLayoutEffect(() => {
    const place: unknown = frame.current;
    if (!(player instanceof BrowserVideoPlayer) || !(place instanceof HTMLElement)) return undefined;
    const { element } = player;
    Object.assign(element.style, { width: '100%', height: '100%', objectFit: 'contain' });
    place.append(element);
    return () => {
      if (element.parentElement === place) element.remove();
    };
  }, [player]);
  return <View ref={frame} style={style} />;
}
