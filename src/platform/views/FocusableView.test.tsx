// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { FocusableView } from './FocusableView.android';

// Tells of each OK twice, as Android does on a box that doesn't call itself a television.
vi.mock('react-native', () => import('../../components/testing/reactNative'));

test('OK presses a button once', () => {
  const onPress = vi.fn();
  render(<FocusableView role="button" onPress={onPress} />);
  fireEvent.click(screen.getByRole('button'));
  expect(onPress).toHaveBeenCalledTimes(1);
  fireEvent.click(screen.getByRole('button'));
  expect(onPress).toHaveBeenCalledTimes(2);
});
