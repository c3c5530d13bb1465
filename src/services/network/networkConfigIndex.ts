export { NetworkConfigService } from './NetworkConfigService';
export {
  detectNetworkFeature,
  getCachedNetworkFeatureStatus,
  isNetworkFeatureAvailable,
  resetNetworkFeatureDetection,
} from './networkFeatureDetection';
