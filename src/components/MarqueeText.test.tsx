// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { MarqueeText } from './MarqueeText';

// In a test environment the drawing library ends every animation at once.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'development'));

/**
 * With the gap of 20 at the end, the text has 500 - 100 + 20 = 420 units to travel, which takes 14
 * seconds at the default speed of 30.
 */
const ROOM = 100;
const LENGTH = 500;

beforeEach(() => {
  vi.useFakeTimers();
  // A text is wider than what holds it, which says it twice.
  vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockImplementation(function (this: HTMLElement) {
    // The texts are single letters, so 'A' gets the length of the text and the 'AA' of its holder
    // gets the room.
    return this.textContent.length > 1 ? ROOM : LENGTH;
  });
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(private readonly tell: (entries: { target: Element }[]) => void) {}
      observe = (target: Element) => void setTimeout(() => this.tell([{ target }]));
      unobserve = () => undefined;
    },
  );
});
// Unmounting comes first, so that the component clears its timeout on the fake clock that issued
// it.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
/**
 * The first match lies in the hidden ruler; the last is the visible one, whose parent carries the
 * shift.
 */
const shiftOf = (text: string) => screen.getAllByText(text).at(-1)?.parentElement?.style.transform;

test('a text that has taken the place of another one begins at its beginning', async () => {
  const { rerender } = render(<MarqueeText text="A" />);
  await pass(0.1);
  // One second passes standing still, and the rest leaves the text midway in its scroll.
  await pass(5);
  expect(shiftOf('A')).toMatch(/^translateX\(-\d+/);
  rerender(<MarqueeText text="B" />);
  expect(shiftOf('B')).toBe('translateX(0px)');
});
