import { afterEach, beforeEach, expect, test } from 'vitest';

import { Television } from './Television';

let tv: Television;

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

test('a developer’s window shows the screen of most televisions, lying or standing, and is its remote control', async () => {
  const window = await tv.openWindow();
  const player = window.frameLocator('iframe');
  const size = () => player.locator('html').evaluate(() => [innerWidth, innerHeight]);
  const fills = async () => await player.locator('body').boundingBox();
  await player.getByText('Código de Pareamento', { exact: true }).waitFor();
  expect(await size()).toEqual([960, 540]);
  expect(await fills()).toMatchObject({ x: 0, y: 0, width: 1280, height: 720 });

  await window.setViewportSize({ width: 900, height: 1800 });
  await expect.poll(size).toEqual([540, 960]);
  expect(await fills()).toMatchObject({ x: 0, y: 100, width: 900, height: 1600 });

  // Beside the television, whose keys they stay.
  await window.mouse.click(450, 50);
  await expect.poll(() => player.locator('html').evaluate(() => document.hasFocus())).toBe(true);
  await window.keyboard.press('Enter');
  await player.getByLabel('Fechar').waitFor();
});
