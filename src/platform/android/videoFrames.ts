import { requireOptionalNativeModule } from 'expo';

import type { VideoFrames } from '../players';
import { answerOf } from './answerOf';

/** What `expo-video-thumbnails` brings with it. Its own JavaScript can't even be loaded on a package without it. */
interface ThumbnailModule {
  getThumbnail(file: string, options: { time: number; quality: number }): Promise<{ uri: string }>;
}

const nativeModule = requireOptionalNativeModule<ThumbnailModule>('ExpoVideoThumbnails');

export const androidVideoFrames: VideoFrames | null = nativeModule && {
  async frame(file, atMs, quality) {
    const { uri } = await answerOf('getThumbnail', nativeModule.getThumbnail(file, { time: atMs, quality }));
    return uri;
  },
};
