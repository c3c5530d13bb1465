import type { SocketAuthInfo, TVOperationalSnapshot } from '../socketTypes';

export type TVStatus = 'ONLINE' | 'OFFLINE';

/** What the screen is doing, under the names that status notices and heartbeats use. */
export function operationalFields(state: TVOperationalSnapshot | undefined) {
  if (!state) return {};
  return {
    operational_state: state.operationalState || 'IDLE',
    current_mediaId: state.currentMediaId,
    is_playing: state.isPlaying,
  };
}

interface StatusNotice {
  status: TVStatus;
  reason: string | undefined;
  at: string;
  auth: SocketAuthInfo | undefined;
  state: TVOperationalSnapshot | undefined;
}

/** The data of a "tv_status_notify" frame. */
export function statusNotice({ status, reason, at, auth, state }: StatusNotice) {
  return {
    status,
    ...(auth && { tvId: auth.tvId }),
    timestamp: at,
    ...(reason && { reason }),
    ...operationalFields(state),
    ...(auth?.token && { token: auth.token }),
  };
}
