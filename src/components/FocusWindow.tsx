import { createContext, use, useId, useLayoutEffect } from 'react';
import { View, type ViewProps } from 'react-native';
import { create } from 'zustand';

/** Those that are open, the topmost last. */
const useWindows = create<{ ids: readonly string[] }>(() => ({ ids: [] }));

const OwnWindow = createContext<string | undefined>(undefined);

/** A panel over the screen, that the focus doesn't leave. */
export function FocusWindow(props: ViewProps) {
  const id = useId();
  useLayoutEffect(() => {
    useWindows.setState(({ ids }) => ({ ids: [...ids, id] }));
    return () => useWindows.setState(({ ids }) => ({ ids: ids.filter((each) => each !== id) }));
  }, [id]);
  return (
    <OwnWindow value={id}>
      <View role="dialog" {...props} aria-modal />
    </OwnWindow>
  );
}

/** Whether a window lies over the component. A television would bring the focus to it, where nobody sees it. */
export function useIsCovered(): boolean {
  const own = use(OwnWindow);
  return useWindows(({ ids }) => ids.at(-1) !== own);
}
