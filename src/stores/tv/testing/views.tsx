import { useEffect, useEffectEvent } from 'react';

import type { ImageViewProps } from '../../../platform/views';

/** Pictures that are there as soon as they are asked for. */
export function ImageView({ source, onLoad }: ImageViewProps) {
  const tell = useEffectEvent(() => onLoad?.());
  useEffect(() => tell(), [source]);
  return <img src={source} alt="" />;
}

export const VideoView = () => null;
