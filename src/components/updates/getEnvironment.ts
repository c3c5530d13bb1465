import { device, type Device } from '../../platform';

const CHANNELS: Partial<Record<string, 'development' | 'production'>> = {
  development: 'development',
  'dev-native-v1': 'development',
  production: 'production',
};

/** Which logic this screen gets: the updater's channel says it, or else the build. */
export function getEnvironment({ updater, build }: Pick<Device, 'updater' | 'build'> = device):
  'development' | 'production' {
  return CHANNELS[updater.channel ?? ''] ?? (build.variant === 'development' ? 'development' : 'production');
}
