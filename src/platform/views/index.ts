export { ImageView } from './ImageView';
export type { ImageViewProps, VideoViewProps } from './props';
export { VideoView } from './VideoView';
