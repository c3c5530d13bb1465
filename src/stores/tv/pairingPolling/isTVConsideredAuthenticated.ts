import { TV_STATES } from '../../../constants/events';
import type { TVStoreState } from '../state';

export function isTVConsideredAuthenticated({
  authenticated,
  token,
  userId,
  tvState,
}: TVStoreState): boolean {
  const isPaired = tvState === TV_STATES.PAIRED || tvState === TV_STATES.PLAYING;
  return (authenticated && Boolean(token)) || (Boolean(userId) && isPaired);
}
