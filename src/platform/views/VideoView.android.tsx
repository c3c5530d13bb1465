import { VideoView as NativeView } from 'expo-video';

import { AndroidVideoPlayer } from '../android/AndroidVideoPlayer';
import type { VideoViewProps } from './props';

export function VideoView({ player, style }: VideoViewProps) {
  if (!(player instanceof AndroidVideoPlayer)) return null;
  return (
    <NativeView
      player={player.native}
      onFirstFrameRender={player.onFirstFrame}
      style={style}
      contentFit="contain"
      // The other kind of surface can't be turned, faded or drawn over.
      surfaceType="textureView"
      // The last frame stays until the next film has one: no black between two films.
      useExoShutter={false}
      nativeControls={false}
      fullscreenOptions={{ enable: false }}
      allowsPictureInPicture={false}
      showsTimecodes={false}
    />
  );
}
