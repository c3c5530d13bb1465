import { guardedSync } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { clampMediaIndex } from '../playlist/playlistChanges';
import { screen } from '../screen';

const log = getLogger('visual-media-tracker');

interface PlaylistView {
  medias: readonly Media[];
  currentMediaIndex: number;
  /** It is what the screen shows. */
  playlistVisible: boolean;
}

export function resolveVisibleMediaId({
  medias,
  currentMediaIndex,
  playlistVisible,
}: PlaylistView): string | null {
  if (!playlistVisible) return null;
  return medias[clampMediaIndex(medias.length, currentMediaIndex)]?.id ?? null;
}

/** Which item of the playlist people are looking at; null while they see something else. */
export function currentVisualMediaId(): string | null {
  return guardedSync(log.debug, 'visual media indisponível', () => screen.activity.currentMediaId) ?? null;
}
