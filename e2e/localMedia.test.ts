import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Page } from 'playwright-core';

import { Television } from './Television';

const PICTURE = 'simulator/sample/banana.jpg';
const FILM = 'simulator/sample/cafe-fresco.mp4';

let tv: Television;

beforeAll(async () => {
  tv = await Television.start({ isNew: true });
});

afterAll(() => tv.stop());

async function sendFrom(phone: Page, file: string): Promise<void> {
  await phone.getByLabel('Código de acesso').fill((await tv.reads(/^Código de acesso/)).toLowerCase());
  await phone.getByRole('button', { name: 'Entrar' }).click();
  await phone.getByLabel(/^Foto ou vídeo/).setInputFiles(file);
  await phone.getByRole('button', { name: 'Enviar' }).click();
}

test('a shop without an account sends a picture and a film from a phone, and sees them every morning', async () => {
  await tv.press('Enter');
  await tv.shows('Modo local');
  await tv.press('Enter');
  const phone = await tv.openPhone();
  await sendFrom(phone, 'README.md');
  await phone.getByText('Formato não suportado').waitFor();
  // Phones load a page anew that was out of sight for a while.
  await phone.reload();
  await sendFrom(phone, PICTURE);
  await phone.getByText('Mídia enviada!').waitFor();
  await tv.shows('Mídia recebida!');
  // "Enviar outra mídia" has the focus.
  await tv.press('Enter');
  await sendFrom(await tv.openPhone(), FILM);
  await tv.shows('Mídia recebida!');
  await tv.press('Escape');
  await tv.shows('2 de 10 mídias');
  await tv.press('Enter');
  await tv.plays();
  await tv.losePower();
  await tv.plays();
  expect(tv.service.connections()).toHaveLength(0);
});
