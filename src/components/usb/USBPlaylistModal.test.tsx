// @vitest-environment happy-dom
import { act, fireEvent, render } from '@testing-library/react';
import { expect, test } from 'vitest';

import { PageFocus } from '../../platform/browser/PageFocus';
import type { USBMediaFile } from '../../services/usb/usbServices';
import { useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { USBPlaylistModal } from './usbComponents';

/**
 * Names the focused control by its aria-label, so the expectations below compare labels instead of
 * elements.
 */
const focused = () => document.activeElement?.getAttribute('aria-label');

/**
 * The key goes to whatever has the focus at that moment, so every press continues from where the
 * last one ended.
 */
function press(key: string): void {
  const target = document.activeElement ?? document;
  fireEvent.keyDown(target, { key });
  fireEvent.keyUp(target, { key });
}

test('from a chosen file among hundreds, the button that plays it is at most a row away', () => {
  new PageFocus();
  const device = { path: '/storage/A', label: 'OFERTAS', isMounted: true };
  const medias = Array.from({ length: 200 }, (_, index): USBMediaFile => ({
    id: `${index}`,
    filename: `${index}.jpg`,
    extension: 'jpg',
    path: `/storage/A/${index}.jpg`,
    type: 'image',
    size: 1,
    lastModified: 0,
    selected: false,
  }));
  act(() =>
    useUSBPlaylistStore.setState({
      isModuleAvailable: true,
      isModalVisible: true,
      devices: [device],
      selectedDevice: device,
      medias,
    }),
  );
  render(<USBPlaylistModal />);
  const row = ['0.jpg', '1.jpg', '2.jpg', '3.jpg', '4.jpg'].map((name) => `Selecionar ${name}`);
  const steps = () =>
    row.map(() => {
      press('ArrowRight');
      return focused();
    });

  expect(focused()).toBe(row[0]);
  // Five presses from the first tile give 1, 2, 3, 4 and 4 again: with nothing ticked the grid
  // gets no exit, so the last press leaves the focus at the end of the row.
  expect(steps()).toEqual([...row.slice(1), row[4]]);
  // Ticks 4.jpg. The selection is no longer empty, so the grid receives the start button as its
  // exit and the next ArrowRight leads there.
  press('Enter');
  const tile = document.activeElement;
  // Taken after the tick, so that only the move of the focus could change it.
  const look = tile?.innerHTML;
  press('ArrowRight');
  expect(focused()).toBe('▶ Iniciar Playlist');
  // It shows from where the focus has come.
  expect(tile?.innerHTML).toBe(look);
});
