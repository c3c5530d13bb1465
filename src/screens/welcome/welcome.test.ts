/*
 * Takes a simulated television through the welcome question: the first start, restarts, lost
 * settings, a removed owner and nobody answering. Time is faked, so timers wait until tv.pass
 * moves it on, and each test gets a new television.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../../stores/tv/testing/Television';

const QUESTION = 'Como você quer usar este aplicativo?';
const MINUTE = 60_000;

let tv: Television;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television({ isNew: true });
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * Sets the mode in the store directly, without pressing a card. The store is imported at the time
 * of the call, so it is the instance loaded then.
 */
async function choose(mode: 'local' | 'account'): Promise<void> {
  const { useLocalModeStore } = await import('../../stores/localModeStore');
  await useLocalModeStore.getState().setMode(mode);
  await tv.pass(10_000);
}

async function back(): Promise<void> {
  tv.device.remoteControl.press('back');
  await tv.pass(1000);
}

test('a new television asks what it is for, and whoever sees its code can choose again, also after an owner', async () => {
  await tv.start();
  expect(tv.text).toContain(QUESTION);
  expect(tv.server.connections()).toHaveLength(0);
  await choose('account');
  expect(tv.showsGoodCode).toBe(true);
  await back();
  expect(tv.text).toContain(QUESTION);
  await choose('account');
  await tv.pair();
  await tv.restart();
  tv.server.remove(tv.state.tvId ?? '');
  await tv.pass(MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  expect(tv.text).not.toContain(QUESTION);
  await back();
  expect(tv.text).toContain(QUESTION);
  // One minute more than the container's patience of five, so the account is chosen without a
  // press.
  await tv.pass(6 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
});

test('a television that has lost its settings shows its code, and can still be used without an account', async () => {
  await tv.start();
  tv.device.storage.entries.clear();
  await tv.restart();
  expect(tv.showsGoodCode).toBe(true);
  await back();
  expect(tv.text).toContain(QUESTION);
});

test('a television that nobody answers shows its code, after a power cut at once', async () => {
  await tv.start();
  await tv.pass(3 * MINUTE);
  tv.device.remoteControl.press('left');
  // Seven minutes after the start but four after the key press: the press began the wait anew, so
  // the question still stands.
  await tv.pass(4 * MINUTE);
  expect(tv.text).toContain(QUESTION);
  await tv.restart();
  expect(tv.showsGoodCode).toBe(true);
  await back();
  await tv.pass(6 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
});

test('a stray press costs a shop its own pictures for five minutes at most', async () => {
  await tv.start();
  await choose('local');
  const { useLocalModeStore } = await import('../../stores/localModeStore');
  await useLocalModeStore.getState().resetMode();
  await tv.pass(1000);
  expect(tv.text).toContain(QUESTION);
  // After the restart the question is gone and no connection is opened, so the earlier local mode
  // has come back and not the account.
  await tv.restart();
  expect(tv.text).not.toContain(QUESTION);
  expect(tv.server.connections()).toHaveLength(0);
});
