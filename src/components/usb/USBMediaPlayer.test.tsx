// @vitest-environment happy-dom
import { render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { files } from '../../platform/views/testing/ModuleImage';
import { toUSBMediaFile } from '../../services/usb/usbServices';
import { useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { USBMediaPlayer } from './USBMediaPlayer';

vi.mock('expo-image', () => import('../../platform/views/testing/ModuleImage'));
vi.mock('../../platform/views/ImageView', () => import('../../platform/views/ImageView.android'));

test('a stick that comes back shows what its pictures are now', () => {
  const path = '/storage/usb/oferta.jpg';
  const picture = toUSBMediaFile({
    path,
    filename: 'oferta.jpg',
    type: 'image',
    size: 2048,
    lastModified: 1,
    extension: 'jpg',
  });
  const show = (content: string) => {
    files.set(path, content);
    useUSBPlaylistStore.setState({ isPlaylistActive: true, playlist: [picture], currentPlaylistIndex: 0 });
    const { container, unmount } = render(<USBMediaPlayer />);
    const text = container.textContent;
    unmount();
    return text;
  };
  expect([show('R$ 10'), show('R$ 9')]).toEqual(['R$ 10', 'R$ 9']);
});
