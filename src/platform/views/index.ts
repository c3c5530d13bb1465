export { FocusableView } from './FocusableView';
export { GradientView } from './GradientView';
export { ImageView } from './ImageView';
export type { FocusNeighbours, ImageViewProps } from './props';
export { versionedAddress } from './versionedAddress';
export { VideoView } from './VideoView';
