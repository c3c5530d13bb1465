/** Tells the radio which item of the playlist people are looking at. */
import { guardedSync } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import { screen } from '../screen';

const log = getLogger('visual-media-tracker');

let isPlaylistVisible = false;

/** Another screen may cover the playlist, whose position then means nothing. */
export function setPlaylistVisible(isVisible: boolean): void {
  isPlaylistVisible = isVisible;
}

export function currentVisualMediaId(): string | null {
  if (!isPlaylistVisible) return null;
  return guardedSync(log.debug, 'visual media indisponível', () => screen.activity.currentMediaId) ?? null;
}
