import { guardedSync } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import { screen } from '../screen';

const log = getLogger('visual-media-tracker');

/** Which item of the playlist people are looking at; null while they see something else. */
export function currentVisualMediaId(): string | null {
  return guardedSync(log.debug, 'visual media indisponível', () => screen.activity.currentMediaId) ?? null;
}
