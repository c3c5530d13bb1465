import type { Media } from './Media';

/** Whether an item can be shown now. */
export function isMediaPlayable({ isActive, url }: Media): boolean {
  return isActive !== false && Boolean(url);
}
