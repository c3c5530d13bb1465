import { expect, test, vi } from 'vitest';

import { UpdateEventBus } from './updateBus';

test('a handler that fails or leaves keeps nobody else from hearing, and a leak has a bound', () => {
  const bus = new UpdateEventBus();
  const first = vi.fn();
  const last = vi.fn();
  bus.on(first);
  const leave = bus.on(() => {
    leave();
    throw new Error('not mounted');
  });
  bus.on(last);
  bus.emit({ type: 'showHeader' });
  expect(last).toHaveBeenCalledExactlyOnceWith({ type: 'showHeader' });

  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  for (let count = 3; count <= 21; count += 1) bus.on(() => undefined);
  expect(warn).toHaveBeenCalledOnce();
  bus.emit({ type: 'hideHeader' });
  expect(first).toHaveBeenCalledOnce();
  expect(last).toHaveBeenCalledTimes(2);
});
