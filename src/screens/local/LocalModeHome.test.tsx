// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import type { RemoteKey } from '../../platform';
import { current } from '../../platform/current';
import { localUploadSession } from '../../services/localUpload/localUploadSession';
import { LOCAL_MEDIA_DIR } from '../../services/localUpload/mediaPersister';
import { keyStack } from '../../services/remoteControl/KeyStack';
import { resilienceSupervisor } from '../../services/supervision/ResilienceSupervisor';
import { useLocalModeStore } from '../../stores/localModeStore';
import { useLocalPlaylistStore } from '../../stores/localPlaylistStore';
import { ClockedVideoPlayers } from '../../stores/tv/testing/ClockedVideoPlayers';
import { LocalModeHome } from './LocalModeHome';

const MINUTE = 60;
let films: ClockedVideoPlayers;

beforeAll(() => keyStack.start());
beforeEach(() => {
  vi.useFakeTimers();
  films = new ClockedVideoPlayers();
  Object.assign(current, { videoPlayers: films });
});
afterEach(async () => {
  cleanup();
  useLocalPlaylistStore.setState(useLocalPlaylistStore.getInitialState(), true);
  await current.files.delete(LOCAL_MEDIA_DIR);
  vi.useRealTimers();
});

const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
const remote = (key: RemoteKey) => act(async () => current.remoteControl.press(key));
const press = (name: string | RegExp) => act(async () => void fireEvent.click(button(name)));
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const buttons = () => screen.getAllByRole('button').map((each) => each.getAttribute('aria-label'));
const focused = () => document.activeElement?.getAttribute('aria-label');
const heading = () => screen.queryByRole('heading')?.textContent ?? null;
const isPlaying = () => useLocalPlaylistStore.getState().isPlaying && heading() === null;

/** The screen after a start of the player, with what phones have sent: the newest is the last. */
async function start(...types: readonly ('jpg' | 'mp4')[]) {
  types.forEach((type, at) => current.files.put(`${LOCAL_MEDIA_DIR}upload_${at + 1}_1.${type}`, 'x'));
  render(<LocalModeHome />);
  await pass(0);
}

test('a new screen offers to send something, and the ways out', async () => {
  await start();
  expect(screen.getByText('Nenhuma mídia ainda')).toBeTruthy();
  expect(buttons()).toEqual(['Enviar mídia do celular', 'Trocar modo de uso', 'Configurar Wi-Fi']);
  expect(focused()).toBe('Enviar mídia do celular');

  useLocalModeStore.setState({ mode: 'local' });
  await press('Trocar modo de uso');
  expect(useLocalModeStore.getState().mode).toBe('unset');
});

test('what phones have sent plays when the player starts, and again when nobody stands at the menu any more', async () => {
  await start('jpg', 'jpg', 'jpg');
  expect(isPlaying()).toBe(true);
  // Something else has the screen for a while.
  cleanup();
  await start();
  expect(isPlaying()).toBe(true);
  await remote('back');
  expect(screen.getByText('3 de 10 mídias na sua playlist')).toBeTruthy();
  expect(focused()).toBe('Reproduzir playlist');
  expect(useLocalPlaylistStore.getState().isPlaying).toBe(false);

  await press('Gerenciar minhas mídias');
  await pass(4 * MINUTE);
  await remote('back');
  await pass(4 * MINUTE);
  expect(heading()).toBe('Modo local');
  await pass(MINUTE);
  expect(isPlaying()).toBe(true);
});

test('the menu waits for a phone that is about to send', async () => {
  await start('jpg');
  await remote('back');
  vi.spyOn(localUploadSession, 'isRunning').mockReturnValue(true);
  await press('Gerenciar minhas mídias');
  await pass(20 * MINUTE);
  expect(heading()).toBe('Minhas mídias (1)');
});

test('an invitation that has failed leaves the screen when nobody is there to read of it', async () => {
  await start();
  await press('Enviar mídia do celular');
  expect(heading()).toBe('Recurso indisponível');
  await pass(5 * MINUTE);
  expect(heading()).toBe('Modo local');
});

test('a card is removed by its second press, and its neighbour gets the focus', async () => {
  await start('jpg', 'mp4', 'jpg');
  await remote('back');
  await press('Gerenciar minhas mídias');
  const [first, film] = ['Imagem enviada, selecione para remover', 'Vídeo enviada, selecione para remover'];
  expect(focused()).toBe(first);

  await act(async () => void fireEvent.click(screen.getAllByRole('button', { name: first })[0] as Element));
  expect(screen.getByText('Remover?')).toBeTruthy();
  await press(film);
  await remote('back');
  expect(screen.queryByText('Remover?')).toBeNull();
  await press(film);
  await press('Confirmar remoção de vídeo');
  expect(useLocalPlaylistStore.getState().items.map(({ id }) => id)).toEqual([
    'upload_3_1.jpg',
    'upload_1_1.jpg',
  ]);
  expect(document.activeElement).toBe(screen.getAllByRole('button', { name: first })[1]);

  for (const _ of [1, 2]) {
    await act(async () => void fireEvent.click(document.activeElement as Element));
    await act(async () => void fireEvent.click(document.activeElement as Element));
  }
  expect(heading()).toBe('Nenhuma mídia ainda');
  expect(focused()).toBe('Voltar');
});

test('a full playlist takes nothing more until something is removed', async () => {
  await start(...Array<'jpg'>(10).fill('jpg'));
  await remote('back');
  const full = 'Limite de 10 mídias atingido. Remova uma para enviar outra.';
  expect(button(full).matches(':disabled, [aria-disabled="true"]')).toBe(true);
  expect(screen.getByText('Limite atingido — remova uma mídia para enviar outra')).toBeTruthy();
  await act(() => useLocalPlaylistStore.getState().remove('upload_4_1.jpg'));
  expect(buttons()).toContain('Enviar mídia do celular');
});

test('a list of which nothing can be shown gives way to the menu, and gets another try', async () => {
  films.troubles.set('.mp4', 'broken');
  await start('mp4', 'mp4');
  await pass(9);
  expect(isPlaying()).toBe(true);
  await pass(3);
  expect(heading()).toBe('Modo local');
  films.troubles.clear();
  await pass(5 * MINUTE + 30);
  expect(isPlaying()).toBe(true);
});

test('the supervisor hears of an item that stays for ever, not of a long film that plays', async () => {
  const report = vi.spyOn(resilienceSupervisor, 'reportUnhealthy').mockResolvedValue();
  films.duration = 3 * 60 * MINUTE;
  await start('jpg', 'mp4');
  await pass(2 * 60 * MINUTE);
  expect(report).not.toHaveBeenCalled();

  act(() => useLocalPlaylistStore.setState({ currentIndex: 1, next: () => undefined }));
  await pass(59);
  expect(report).not.toHaveBeenCalled();
  await pass(5 * MINUTE);
  expect(report).toHaveBeenCalledExactlyOnceWith({
    kind: 'subsystem_failure',
    detail: 'local_playlist_stalled:image',
    fatal: false,
  });
});
