import { expect, test } from 'vitest';

import type { Media } from '../../media/Media';
import { inDownloadOrder } from './downloadOrder';

const NOW = Date.parse('2025-03-01T12:00:00Z');
const item = (id: string, fields: Partial<Media> = {}): Media => ({ id, type: 'image', ...fields });
const order = (medias: Media[], currentIndex?: number) =>
  inDownloadOrder(medias, NOW, currentIndex)
    .map(({ id }) => id)
    .join(' ');

test('a screen with nothing to show gets the small files first that it can show now', () => {
  const medias = [
    item('film', { type: 'video' }),
    item('clip', { type: 'video', metadata: { optimization: { optimizedSize: 3e6 } } }),
    item('tomorrow', { scheduleStart: '2025-03-02T12:00:00Z', size: 10 }),
    item('picture'),
    item('expired', { expiresAt: '2025-02-01T12:00:00Z', isDownloaded: true, localPath: 'a' }),
  ];
  expect(order(medias, 0)).toBe('picture clip film tomorrow expired');
});

test('later the item on the screen and the two after it come first, and a long film last', () => {
  const medias = [0, 1, 2, 3, 4].map((id) => item(`${id}`, { size: 9 - id }));
  medias.push(item('5', { isDownloaded: true, localPath: 'a' }));
  expect(order(medias, 5)).toBe('0 1 5 2 3 4');
  expect(order(medias, 2)).toBe('2 3 4 0 1 5');
  expect(order(medias)).toBe('0 1 2 3 4 5');
  medias[3] = item('film', { type: 'video', size: 2e9 });
  expect(order(medias, 2)).toBe('2 4 0 1 5 film');
});
