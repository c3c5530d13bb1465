import type { Screen, TVOperationalSnapshot } from '../../screen';

export type TVStatus = 'ONLINE' | 'OFFLINE';

/** What the screen is doing, under the names that status notices and heartbeats use. */
export function operationalFields(activity: TVOperationalSnapshot) {
  return {
    operational_state: activity.operationalState || 'IDLE',
    current_mediaId: activity.currentMediaId,
    is_playing: activity.isPlaying,
  };
}

interface StatusNotice {
  status: TVStatus;
  reason: string | undefined;
  at: string;
}

/** The data of a "tv_status_notify" frame. */
export function statusNotice(
  { tvId, token, activity }: Pick<Screen, 'tvId' | 'token' | 'activity'>,
  { status, reason, at }: StatusNotice,
) {
  return {
    status,
    ...(tvId && { tvId }),
    timestamp: at,
    ...(reason && { reason }),
    ...operationalFields(activity),
    ...(token && { token }),
  };
}
