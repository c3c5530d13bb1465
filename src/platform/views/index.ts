export { FocusableView } from './FocusableView';
export { FocusWindow } from './FocusWindow';
export { GradientView } from './GradientView';
export { ImageView } from './ImageView';
export type { FocusNeighbours, ImageViewProps, VideoViewProps } from './props';
export { VideoView } from './VideoView';
