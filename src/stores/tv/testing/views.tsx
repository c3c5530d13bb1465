import { useEffect, useEffectEvent } from 'react';

import type { ImageViewProps } from '../../../platform/views';

/** Pictures that are there as soon as they are asked for, if their file is whole. Each that is drawn is told of. */
export const createImageView = (isWhole: (source: string) => boolean, onDrawn: (source: string) => void) =>
  function ImageView({ source, onLoad, onError }: ImageViewProps) {
    const tell = useEffectEvent(() => {
      if (!isWhole(source)) {
        queueMicrotask(() => onError?.(new Error('Failed to load resource')));
        return;
      }
      onLoad?.();
      onDrawn(source);
    });
    useEffect(() => tell(), [source]);
    return <img src={source} alt="" />;
  };

export const VideoView = () => null;
