import { expect, test } from 'vitest';

import { PairingCallbackRegistry } from './PairingCallbackRegistry';

function setUp() {
  const registry = new PairingCallbackRegistry();
  const failures: string[] = [];
  const add = (id: string, at: number) =>
    registry.add(
      id,
      () => {},
      (text) => failures.push(`${id}: ${text}`),
      at,
    );
  return { registry, failures, add };
}

test('fails what has waited for more than a minute, and the oldest of more than ten', () => {
  const { registry, failures, add } = setUp();
  add('old', 0);
  add('young', 1);
  add('first', 60_001);
  expect(failures).toEqual(['old: Timeout: callback expirado']);
  expect(registry.oldest()?.attemptId).toBe('young');

  for (let i = 0; i < 9; i++) add(`more ${i}`, 60_001);
  expect(failures.slice(1)).toEqual(['young: Removido: muitos callbacks pendentes']);
  expect(registry.size).toBe(10);
  expect(registry.oldest()?.attemptId).toBe('first');
});

test('tells every request of its end, whatever one of them does', () => {
  const { registry, failures, add } = setUp();
  registry.add(
    'broken',
    () => {},
    () => {
      throw new Error('broken');
    },
    0,
  );
  add('good', 0);
  registry.clearAll('Fim');
  expect(failures).toEqual(['good: Fim']);
  expect(registry.size).toBe(0);
});
