import { useState } from 'react';

import { collectTVFeatures, type TVFeatures } from '../services/device/tvFeatures';

/** What this build on this device can do, as it was when the component appeared. */
export function useTVFeatures() {
  const [features] = useState(collectTVFeatures);
  const hasFeature = (name: keyof TVFeatures): boolean => features[name] === true;
  return {
    features,
    hasFeature,
    canScreenshot: hasFeature('screenshot'),
    canOrientation: hasFeature('orientation'),
  };
}
