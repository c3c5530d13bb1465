import { errorText } from '../lib/errorText';
import { Listeners } from '../lib/Listeners';
import { getLogger } from './logging/getLogger';

const log = getLogger('layout-events');

/** The server has a new page of the layout editor for this screen. */
export const LAYOUT_UPDATED_EVENT = 'quenvaris:layout-updated';

export interface LayoutUpdate {
  /** As the server named it, if it did. */
  version: unknown;
}

export const layoutEvents = {
  [LAYOUT_UPDATED_EVENT]: new Listeners<[LayoutUpdate]>((error) =>
    log.error('Falha ao atualizar layout', { error: errorText(error) }),
  ),
};
