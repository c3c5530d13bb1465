import { PermissionsAndroid, Platform } from 'react-native';

import type { PermissionAnswer, PermissionRationale, Permissions } from '../application';
import { answerOf } from './answerOf';

const { ACCESS_COARSE_LOCATION, ACCESS_FINE_LOCATION } = PermissionsAndroid.PERMISSIONS;

const ANDROID_12 = 31;

/** As long as it takes somebody to find the remote control. */
const ANSWER_MS = 600_000;

export const androidPermissions: Permissions = {
  hasFineLocation: () => answerOf('checkPermission', PermissionsAndroid.check(ACCESS_FINE_LOCATION)),
  requestFineLocation: (rationale) => answerOf('requestPermission', ask(rationale), ANSWER_MS),
};

async function ask(rationale: PermissionRationale): Promise<PermissionAnswer> {
  if (Number(Platform.Version) < ANDROID_12)
    return PermissionsAndroid.request(ACCESS_FINE_LOCATION, rationale);
  // Asked for the fine one alone, some televisions don't even show the question.
  const answers = await PermissionsAndroid.requestMultiple([ACCESS_COARSE_LOCATION, ACCESS_FINE_LOCATION]);
  return answers[ACCESS_FINE_LOCATION];
}
