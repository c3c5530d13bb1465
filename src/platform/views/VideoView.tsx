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
    const layers = [player.lastFrame, player.element];
    for (const layer of layers) {
      const fill = { position: 'absolute', width: '100%', height: '100%', objectFit: 'contain' };
      Object.assign(layer.style, fill);
      place.append(layer);
    }
    return () => {
      for (const layer of layers) if (layer.parentElement === place) layer.remove();
    };
  }, [player]);
  return <View ref={frame} style={style} />;
}
