/** Which features a screen in safe mode does without, so that it has all its strength for what it plays. */
import { getLogger } from '../logging/getLogger';

const log = getLogger('degradation');

const SAFE_MODE_ALLOWANCE: ReadonlyMap<string, boolean> = new Map([
  ['usbScan', false],
  ['screenshot', false],
  ['animations', false],
  ['localUploadServer', false],
  ['mediaPreload', false],
  ['logStreaming', false],
  ['mediaPlayback', true],
  ['otaPolling', true],
]);

let isDegraded = () => false;

/** Asked each time whether the screen is in safe mode. */
export function configureDegradationSource(source?: (() => boolean) | null): void {
  isDegraded = source ?? (() => false);
}

export function canRunFeature(feature: string): boolean {
  if (!isDegraded() || SAFE_MODE_ALLOWANCE.get(feature)) return true;
  log.debug('Feature suprimida pelo safe mode', { feature });
  return false;
}

/** @public For whoever shows what a screen in safe mode does without. */
export function suppressedFeatures(): string[] {
  return isDegraded() ? [...SAFE_MODE_ALLOWANCE].flatMap(([name, isAllowed]) => (isAllowed ? [] : name)) : [];
}
