import { useTVAppCore } from '../hooks/useTVAppCore';
import { PairingContainer } from './pairing/PairingContainer';

/** The root of the application. */
export function SafeTVApp() {
  useTVAppCore();
  return <PairingContainer />;
}
