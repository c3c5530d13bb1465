import {
  createContext,
  type PropsWithChildren,
  useContext,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react';

import { productMatchKey } from '../../../services/layout/editorLayoutEngine';
import { CanvasCoordinator } from './CanvasCoordinator';

const Coordinator = createContext<CanvasCoordinator | null>(null);

/** Lets the blocks inside it work together, for as long as their canvas is drawn. */
export function CanvasCoordinatorProvider({ children }: PropsWithChildren) {
  const [coordinator] = useState(() => new CanvasCoordinator());
  return <Coordinator value={coordinator}>{children}</Coordinator>;
}

export const useCanvasCoordinator = () => useContext(Coordinator);

const subscribeToNothing = () => () => undefined;

/** Draws its user anew when a price table shows another section. */
export function useCoordinatorVersionRN(coordinator: CanvasCoordinator | null): number {
  return useSyncExternalStore(
    coordinator?.subscribe ?? subscribeToNothing,
    () => coordinator?.getVersion() ?? 0,
  );
}

export function usePublishActiveProductRN(
  coordinator: CanvasCoordinator | null,
  blockId: string,
  productName: string | null,
): void {
  useLayoutEffect(() => {
    coordinator?.publishActiveProduct(blockId, productMatchKey(productName ?? '') || null);
    return () => coordinator?.publishActiveProduct(blockId, null);
  }, [coordinator, blockId, productName]);
}

/** Whether a product block shows what the row is about. */
export function useRowHighlightRN(name: string, on: boolean): boolean {
  const coordinator = useCanvasCoordinator();
  const key = on ? productMatchKey(name) : '';
  const [isShown, setIsShown] = useState(false);
  useLayoutEffect(
    () => (key === '' ? undefined : coordinator?.subscribeHighlight(key, setIsShown)),
    [coordinator, key],
  );
  return isShown && key !== '';
}
