import { updateBus } from '../../lib/updateBus';
import { getLogger } from '../logging/getLogger';
import { getUpdateStatus } from './updateStatus';

const log = getLogger('update-header');

/** For somebody before the screen who wants to know how its updates stand. */
export function openUpdateHeader(): void {
  const { isEnabled, channel, runtimeVersion, isOnline } = getUpdateStatus();
  const facts = { isEnabled, channel, runtimeVersion, isOnline };
  log.info('Secret sequence activated - showing debug menu', facts);
  updateBus.emit({ type: 'requestCheck' });
  updateBus.emit({ type: 'showHeader' });
}
