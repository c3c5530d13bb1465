import { device } from '../../platform';

/** The version of the logic that has failed, for whoever calls about it and for the log. */
export const appVersion = () => device.build.logicVersion || '1.0.0';
