import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Media } from '../media/Media';
import { ImageTimer } from './ImageTimer';
import { Showing } from './Showing';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const picture = (displayDuration: number): Media => ({ id: 'i', type: 'image', displayDuration });

function start() {
  const heard: string[] = [];
  const showing = new Showing({
    onStart: (options) => void heard.push(options?.forceRefresh ? 'again' : 'start'),
    onEnd: () => void heard.push('end'),
    onError: () => undefined,
  });
  const timer = new ImageTimer(showing);
  return {
    heard,
    show: (number: number, media: Media, isSingleImage = false) => {
      showing.show(number, media);
      timer.run(media, isSingleImage);
    },
    pass: (seconds: number) => vi.advanceTimersByTime(seconds * 1000),
  };
}

test('an image that follows itself gets its whole time twice', () => {
  const { heard, show, pass } = start();
  show(1, picture(10));
  pass(10);
  show(2, picture(10));
  pass(9);
  expect(heard).toEqual(['start', 'end', 'start']);
  pass(1);
  // Somebody has moved on to its other place in the list.
  show(3, picture(10));
  pass(4);
  show(4, picture(10));
  pass(9);
  expect(heard.filter((word) => word === 'end')).toHaveLength(2);
});

test('an image whose time is changed keeps what it has had', () => {
  const { heard, show, pass } = start();
  show(1, picture(10));
  pass(4);
  show(1, picture(6));
  pass(1);
  expect(heard).not.toContain('end');
  pass(1);
  expect(heard).toContain('end');

  show(2, picture(10));
  pass(4);
  show(2, picture(3));
  expect(heard.filter((word) => word === 'end')).toHaveLength(2);
});

test('the only image of a playlist is shown in rounds', () => {
  const { heard, show, pass } = start();
  show(1, picture(10), true);
  pass(30);
  expect(heard).toEqual(['start', 'again', 'again', 'again']);
});
