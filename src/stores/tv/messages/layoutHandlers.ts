import { EVENT } from '../../../constants/events';
import { asRecord } from '../../../lib/records';
import { LayoutSearch } from '../../../services/layout/LayoutSearch';
import { LAYOUT_UPDATED_EVENT, layoutEvents } from '../../../services/layoutEvents';
import { getLogger } from '../../../services/logging/getLogger';
import { viewOf } from '../../shownView';
import type { TVStoreApi } from '../state';
import { type HandlerTable, ifNamed } from './handlerTable';

const log = getLogger('ws-layout');

export function createLayoutHandlers(store: TVStoreApi): HandlerTable {
  let search: LayoutSearch | undefined;
  return {
    [EVENT.TV_LAYOUT_UPDATED]: ifNamed(({ data }) => {
      const { version } = asRecord(data);
      log.info('Layout atualizado — notificando player', { version });
      layoutEvents[LAYOUT_UPDATED_EVENT].tell({ version });
      const state = store.getState();
      // A page that isn't shown doesn't hear of it, and begins with what is stored.
      search?.end();
      if (viewOf(state) !== 'editor') search = new LayoutSearch(state.tvId, () => undefined);
    }),
  };
}
