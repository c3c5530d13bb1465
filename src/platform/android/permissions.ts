import { PermissionsAndroid } from 'react-native';

import type { Permissions } from '../application';
import { answerOf } from './answerOf';

const { ACCESS_FINE_LOCATION } = PermissionsAndroid.PERMISSIONS;

/** As long as it takes somebody to find the remote control. */
const ANSWER_MS = 600_000;

export const androidPermissions: Permissions = {
  hasFineLocation: () => answerOf('checkPermission', PermissionsAndroid.check(ACCESS_FINE_LOCATION)),
  requestFineLocation: (rationale) =>
    answerOf('requestPermission', PermissionsAndroid.request(ACCESS_FINE_LOCATION, rationale), ANSWER_MS),
};
