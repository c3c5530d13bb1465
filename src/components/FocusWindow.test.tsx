// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { FocusableButton } from './FocusableButton';
import { FocusWindow } from './FocusWindow';
import { giveFocus, remote } from './testing/reactNative';

// A television gives the focus to whoever asks for it, seen or not.
vi.mock('react-native', () => import('./testing/reactNative'));
// Puts the Android view in the place of whatever the path without a suffix resolves to, since the
// focus of a television is what is tested.
vi.mock('../platform/views/FocusableView', () => import('../platform/views/FocusableView.android'));

// Unmounting also takes the windows out of the store, which outlives a test. One left behind would
// cover the buttons of the next.
afterEach(cleanup);

/**
 * Each button asks for the focus unless told otherwise, so one under a window would take it if
 * being covered didn't prevent that.
 */
const Button = ({ name, isFirst = true }: { name: string; isFirst?: boolean }) => (
  <FocusableButton label={name} hasTVPreferredFocus={isFirst} onPress={() => undefined}>
    {name}
  </FocusableButton>
);
const focused = () => remote.focused?.textContent;

test('nothing under a window takes the focus from it, and gets it back when the window closes', () => {
  const page = (windows: number, hasNews = false) => (
    <>
      <Button name="screen" />
      {hasNews ? <Button name="news" /> : null}
      {windows > 0 ? (
        <FocusWindow>
          <Button name="window" />
          {windows > 1 ? (
            <FocusWindow>
              <Button name="question" />
            </FocusWindow>
          ) : null}
        </FocusWindow>
      ) : null}
    </>
  );
  const { rerender } = render(page(0));
  expect(focused()).toBe('screen');
  rerender(page(1));
  expect(focused()).toBe('window');
  // The newcomer asks for the focus too, but appears under the window.
  rerender(page(1, true));
  expect(focused()).toBe('window');
  rerender(page(2, true));
  expect(focused()).toBe('question');
  // The window is the topmost again, so its button takes back the focus that it lost to the
  // question, while those of the page stay covered.
  rerender(page(1, true));
  expect(focused()).toBe('window');
  rerender(page(0));
  expect(focused()).toBe('screen');
});

test('a closed window gives the focus back to the button that opened it', () => {
  const page = (hasWindow: boolean) => (
    <>
      <Button name="first" />
      <Button name="opener" isFirst={false} />
      <Button name="last" isFirst={false} />
      {hasWindow ? (
        <FocusWindow>
          <Button name="window" />
        </FocusWindow>
      ) : null}
    </>
  );
  const { rerender } = render(page(false));
  // 'first' prefers the focus anyway; the other two show that it returns to the opener instead.
  // All rounds share one rendering, so a button still waiting for the focus from an earlier round
  // could spoil the next.
  for (const name of ['opener', 'last', 'first']) {
    act(() => giveFocus(screen.getByRole('button', { name })));
    rerender(page(true));
    expect(focused()).toBe('window');
    rerender(page(false));
    expect(focused()).toBe(name);
  }
});
