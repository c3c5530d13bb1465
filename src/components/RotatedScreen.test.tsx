// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { useOrientationStore } from '../stores/orientationStore';
import { RotatedScreen } from './RotatedScreen';

const size = { width: 1920, height: 1080 };
/** The toolkit looks at the window when it changes. */
function resize(width: number, height: number): void {
  // Changed in place, because the getters set up below read this same object, and before the
  // event, because its listeners read the new size.
  Object.assign(size, { width, height });
  act(() => void window.dispatchEvent(new Event('resize')));
}

beforeEach(() => {
  Object.defineProperties(document.documentElement, {
    clientWidth: { get: () => size.width, configurable: true },
    clientHeight: { get: () => size.height, configurable: true },
  });
  resize(1920, 1080);
});
// The store outlives a test, so its lock and orientation have to be put back.
afterEach(() => {
  cleanup();
  act(() => useOrientationStore.getState().reset());
});

const shown = () => screen.getByText('Ofertas');
/**
 * Measures the parent of the text, which is the view that turns.
 */
const box = () => {
  const { width, height, top, left, transform } = getComputedStyle(shown().parentElement as Element);
  return { width, height, top, left, transform };
};

test('the picture turns by the dashboard’s word alone, fills every window, and is never drawn anew', () => {
  const { rerender } = render(
    <RotatedScreen>
      <Text>Ofertas</Text>
    </RotatedScreen>,
  );
  const text = shown();
  // Landscape is in the store from the start, yet nothing turns before it is locked.
  expect(useOrientationStore.getState().currentOrientation).toBe('landscape');
  expect(box().transform).toBe('rotate(0deg)');

  act(() => useOrientationStore.setState({ isLocked: true }));
  // The sides are swapped and the box is centred on the window: top is (1080 - 1920) / 2 = -420,
  // left is (1920 - 1080) / 2 = 420.
  const across = { width: '1080px', height: '1920px', top: '-420px', left: '420px' };
  expect(box()).toMatchObject({ ...across, transform: 'rotate(90deg)' });
  resize(1280, 720);
  expect(box()).toMatchObject({ width: '720px', height: '1280px', top: '-280px', left: '280px' });

  act(() => useOrientationStore.setState({ currentOrientation: 'portrait_inverted' }));
  expect(box().transform).toBe('rotate(180deg)');
  // Upside down, the box follows the window's own sides again, so the swapped width must be gone.
  expect(box().width).not.toBe('720px');
  // Compares the element itself, not its content: a view mounted anew would show the same text but
  // start a film over.
  expect(shown()).toBe(text);

  rerender(
    <RotatedScreen enableRotation={false}>
      <Text>Ofertas</Text>
    </RotatedScreen>,
  );
  // The store still holds a locked orientation, which the property overrules.
  expect(box().transform).toBe('rotate(0deg)');
  expect(shown()).toBe(text);
});
