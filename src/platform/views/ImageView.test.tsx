// @vitest-environment happy-dom
import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { ImageView } from './ImageView.android';
import { decodedWhole, files } from './testing/ModuleImage';

vi.mock('expo-image', () => import('./testing/ModuleImage'));

afterEach(cleanup);

test('a file that has taken the place of another is seen', () => {
  const show = (version: string) => {
    files.set('/pão.jpg', version);
    const { container } = render(<ImageView source="file:///pão.jpg" version={version} fit="contain" />);
    return container.textContent;
  };
  expect([show('old 100%'), show('new')]).toEqual(['old 100%', 'new']);
});

test('a picture that fills its frame is loaded no larger than that', () => {
  const view = render(<ImageView source="file:///a.jpg" fit="fill" />);
  const { firstElementChild: frame } = view.container;
  expect(frame?.querySelector('span')?.title).toBe('fill');
  view.rerender(<ImageView source="file:///b.jpg" fit="fill" />);
  expect(frame?.querySelector('span')?.title).toBe('fill');
  expect([...decodedWhole]).toEqual([]);
});
