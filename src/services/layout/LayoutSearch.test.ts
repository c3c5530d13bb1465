import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { emptyLayoutDocument, type LayoutDocument, makeImageBlock } from './editorLayoutEngine';
import { type FoundLayout, LayoutSearch } from './LayoutSearch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A page with one picture on each variant. */
function page(name: string): LayoutDocument {
  const document = emptyLayoutDocument();
  for (const [orientation, variant] of Object.entries(document.variants)) {
    variant.blocks = [makeImageBlock(`https://cdn.example.com/${name}-${orientation}.jpg`, { id: name })];
  }
  return document;
}

function search(held: LayoutDocument | null = null) {
  const found: FoundLayout[] = [];
  const getEditorLayout = vi.fn<() => Promise<unknown>>().mockRejectedValue(new Error('HTTP 500'));
  const prefetchImages = vi.fn(async (urls: readonly string[]) => urls.length);
  const owner = { isAuthenticated: true };
  const stored = { read: async () => held, save: vi.fn(async () => undefined) };
  const start = () =>
    new LayoutSearch('tv', (layout) => found.push(layout), {
      server: { getEditorLayout },
      stored,
      pictures: { prefetchImages },
      owner,
    });
  return { found, getEditorLayout, prefetchImages, stored, owner, start };
}

test('what fails is tried again with growing pauses, until the screen has left the page', async () => {
  const { found, getEditorLayout, start } = search();
  const running = start();
  for (const [attempts, pause] of [3, 6, 12, 24, 30, 30].entries()) {
    await vi.advanceTimersByTimeAsync(pause * 1000 - 1);
    expect(getEditorLayout).toHaveBeenCalledTimes(attempts + 1);
    await vi.advanceTimersByTimeAsync(1);
  }
  expect(found.at(-1)).toBe('failed');
  getEditorLayout.mockResolvedValue(null);
  await running.refresh();
  expect(found.at(-1)).toBeNull();
  running.end();
  const attempts = getEditorLayout.mock.calls.length;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(getEditorLayout).toHaveBeenCalledTimes(attempts);
});

test('an old answer that comes late doesn’t bring the old page back', async () => {
  const { found, getEditorLayout, stored, start } = search();
  let answerLate = (_layout: unknown) => {};
  getEditorLayout.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  const running = start();
  getEditorLayout.mockResolvedValue(page('new'));
  await running.refresh();
  answerLate(page('old'));
  await vi.advanceTimersByTimeAsync(0);
  expect(found.at(-1)).toEqual(page('new'));
  expect(stored.save).toHaveBeenCalledOnce();
});

test('a page that arrives when the screen has lost its account is neither shown nor stored', async () => {
  const { found, getEditorLayout, stored, owner, start } = search();
  getEditorLayout.mockImplementation(async () => {
    owner.isAuthenticated = false;
    return page('old');
  });
  start();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(found).toEqual(['loading']);
  expect(stored.save).not.toHaveBeenCalled();
});

test('the stored page is there at once and its pictures are kept; those that are missing are asked for again', async () => {
  const { found, getEditorLayout, prefetchImages, start } = search(page('a'));
  prefetchImages.mockResolvedValueOnce(1);
  const running = start();
  await vi.advanceTimersByTimeAsync(0);
  expect(found).toContainEqual(page('a'));
  expect(prefetchImages).toHaveBeenCalledWith([
    'https://cdn.example.com/a-landscape.jpg',
    'https://cdn.example.com/a-portrait.jpg',
  ]);

  getEditorLayout.mockImplementation(async () => page('a'));
  const shown = found.length;
  await running.refresh();
  await running.refresh();
  expect(prefetchImages).toHaveBeenCalledTimes(2);
  // Nothing is drawn anew for it.
  expect(found).toHaveLength(shown);
});

test('while pictures are long in coming, only those of the newest page wait for them', async () => {
  const { getEditorLayout, prefetchImages, start } = search();
  let arrive = (_count: number) => {};
  prefetchImages.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  const running = start();
  for (const name of ['a', 'b', 'c', 'd']) {
    getEditorLayout.mockResolvedValue(page(name));
    await running.refresh();
  }
  arrive(2);
  await vi.advanceTimersByTimeAsync(0);
  expect(prefetchImages.mock.calls.map(([[first]]) => first)).toEqual([
    'https://cdn.example.com/a-landscape.jpg',
    'https://cdn.example.com/d-landscape.jpg',
  ]);
});
