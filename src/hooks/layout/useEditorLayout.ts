import { useEffect, useState } from 'react';

import { type FoundLayout, LayoutSearch } from '../../services/layout/LayoutSearch';
import { LAYOUT_UPDATED_EVENT, layoutEvents } from '../../services/layoutEvents';
import { askRegularly } from '../../stores/tv/askRegularly';

/** The designed page of a screen, kept up to date; undefined until it is known whether one is stored. */
export function useEditorLayout(tvId: string): FoundLayout | undefined {
  const [found, setFound] = useState<{ tvId: string; layout: FoundLayout }>();

  useEffect(() => {
    const search = new LayoutSearch(tvId, (layout) => setFound({ tvId, layout }));
    const refresh = () => void search.refresh();
    const stopAsking = askRegularly(refresh);
    const stopListening = layoutEvents[LAYOUT_UPDATED_EVENT].add(refresh);
    return () => {
      stopListening();
      stopAsking();
      search.end();
    };
  }, [tvId]);

  return found?.tvId === tvId ? found.layout : undefined;
}
