// @vitest-environment happy-dom
import { cleanup, fireEvent, render } from '@testing-library/react';
import { createRef } from 'react';
import type { View } from 'react-native';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { FocusableView } from '../views';
import { PageFocus } from './PageFocus';

/** What lies where, in rows of text: each letter is a button, as wide as it is written. */
let layout: readonly string[] = [];

beforeAll(() => void new PageFocus());

beforeEach(() => {
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
    const name = this.getAttribute('aria-label') ?? '?';
    const row = layout.findIndex((text) => text.includes(name));
    const text = layout[row] ?? '';
    const left = text.indexOf(name) * 100;
    const width = (text.lastIndexOf(name) + 1) * 100 - left;
    return new DOMRect(left, row * 100, Math.max(0, width - 10), row < 0 ? 0 : 90);
  });
});

afterEach(cleanup);

const Button = ({ name, ...props }: { name: string } & Parameters<typeof FocusableView>[0]) => (
  <FocusableView role="button" aria-label={name} {...props} />
);

const focused = () => document.activeElement?.getAttribute('aria-label');

const press = (key: string, target: Element | null = document.activeElement) => {
  if (!target) return;
  fireEvent.keyDown(target, { key });
  fireEvent.keyUp(target, { key });
};

test.each([
  ['down to what is nearer, even far aside', ['A...', '...B', 'C...'], 'A', 'ArrowDown', 'B'],
  ['to the side straight ahead, however far', ['A....B', '.C....'], 'A', 'ArrowRight', 'B'],
  ['onto something wide', ['..A', 'BBB', '..C'], 'A', 'ArrowDown', 'B'],
  ['aside when there is nothing ahead', ['A..', '.B.'], 'A', 'ArrowDown', 'B'],
  ['nowhere at the edge', ['AB', 'CD'], 'B', 'ArrowRight', 'B'],
  ['along a row', ['ABC'], 'C', 'ArrowLeft', 'B'],
])('a direction key leads %s', (_name, rows, from, key, to) => {
  layout = rows;
  const names = [...new Set(rows.join('').replaceAll('.', ''))];
  render(names.map((name) => <Button key={name} name={name} hasTVPreferredFocus={name === from} />));
  press(key);
  expect(focused()).toBe(to);
});

test('a screen can name the neighbours itself', () => {
  layout = ['ABC'];
  const last = createRef<View>();
  const { rerender } = render(<Button name="C" ref={last} />);
  rerender(
    <>
      <Button name="C" ref={last} />
      <Button name="A" hasTVPreferredFocus neighbours={{ right: last.current }} />
      <Button name="B" />
    </>,
  );
  press('ArrowRight');
  expect(focused()).toBe('C');
});

test('the first control gets the focus of one that has gone', async () => {
  layout = ['ABCD'];
  const page = (names: string) =>
    [...names].map((name) => <Button key={name} name={name} hasTVPreferredFocus={name === 'D'} />);
  const { rerender } = render(page('ABCD'));
  expect(focused()).toBe('D');
  rerender(page('ABC'));
  await vi.waitFor(() => expect(focused()).toBe('A'));
});

test('a button is pressed once, however long the key is held, and not by a key that went down elsewhere', () => {
  layout = ['AB'];
  const onPress = vi.fn();
  render(<Button name="A" hasTVPreferredFocus onPress={onPress} />);
  const button = document.activeElement;
  if (!button) throw new Error('Nothing has the focus');
  fireEvent.keyUp(button, { key: 'Enter' });
  expect(onPress).not.toHaveBeenCalled();
  fireEvent.keyDown(button, { key: 'Enter' });
  fireEvent.keyDown(button, { key: 'Enter', repeat: true });
  fireEvent.keyUp(button, { key: 'Enter' });
  expect(onPress).toHaveBeenCalledOnce();
});
