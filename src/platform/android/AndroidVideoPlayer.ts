import { createVideoPlayer, type VideoPlayer as ExpoPlayer } from 'expo-video';

import type { VideoPlayers } from '../players';
import { VideoPlayerAdapter } from './VideoPlayerAdapter';

export class AndroidVideoPlayer extends VideoPlayerAdapter<ExpoPlayer> {}

export const androidVideoPlayers: VideoPlayers = {
  create: ({ source, buffering } = {}) =>
    new AndroidVideoPlayer(createVideoPlayer(source ?? null), buffering),
};
