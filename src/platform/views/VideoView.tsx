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
    place.append(player.view);
    return () => {
      if (player.view.parentElement === place) player.view.remove();
    };
  }, [player]);
  return <View ref={frame} style={style} />;
}
