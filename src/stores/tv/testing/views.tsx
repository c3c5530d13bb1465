import { useEffect, useEffectEvent } from 'react';

import type { ImageViewProps } from '../../../platform/views';

/** Pictures that are there as soon as they are asked for. Each that is drawn is told of. */
export const createImageView = (onDrawn: (source: string) => void) =>
  function ImageView({ source, onLoad }: ImageViewProps) {
    const tell = useEffectEvent(() => {
      onLoad?.();
      onDrawn(source);
    });
    useEffect(() => tell(), [source]);
    return <img src={source} alt="" />;
  };

export const VideoView = () => null;
