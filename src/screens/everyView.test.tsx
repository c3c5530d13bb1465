// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen as page } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { findFaults } from '../components/testing/findFaults';
import { findFocusFaults } from '../components/testing/findFocusFaults';
import { layOut, tellLayout } from '../components/testing/layOut';
import { screen } from '../components/testing/reactNative';
import { forgetScene, isGiven, type Scene, SCENES } from './testing/scenes';

// A browser lays views out in its own way, and hides what is wrong with them on a television.
vi.mock('react-native', () => import('../components/testing/reactNative'));
vi.mock('expo-image', () => import('../components/testing/reactNative'));
vi.mock('../platform/views/FocusableView', () => import('../platform/views/FocusableView.android'));
vi.mock('../platform/views/GradientView', () => import('../platform/views/GradientView.android'));
vi.mock('../platform/views/ImageView', () => import('../platform/views/ImageView.android'));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  forgetScene();
  vi.useRealTimers();
});

const pass = () => act(() => vi.advanceTimersByTimeAsync(1000));

async function draw({ draw, then }: Scene): Promise<HTMLElement> {
  const { container } = render(<>{draw(screen)}</>);
  await pass();
  if (typeof then === 'function') act(then);
  else if (then) fireEvent.click(page.getAllByRole('button', { name: then })[0] ?? container);
  await pass();
  // Some draw themselves anew when they know their size.
  act(() => tellLayout(layOut(container)));
  return container;
}

describe.each([
  ['a television', { width: 960, height: 540, scale: 2 }],
  ['an upright one', { width: 540, height: 960, scale: 2 }],
  ['one with small units', { width: 1920, height: 1080, scale: 1 }],
])('on %s', (_, size) => {
  beforeEach(() => void Object.assign(screen, size));

  test.each(SCENES)('$name', async (scene) => {
    const view = await draw(scene);
    const faults = findFaults(layOut(view), { isGiven, fillsScreen: scene.isContent ?? false });
    expect([...faults, ...findFocusFaults(view)]).toEqual([]);
  });
});
