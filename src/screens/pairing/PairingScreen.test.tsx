// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { getLogger } from '../../services/logging/getLogger';
import { PairingScreen, type PairingScreenProps } from './PairingScreen';

afterEach(cleanup);

/**
 * A connected screen that has no code yet. Each case states only what differs from it.
 */
const fresh: PairingScreenProps = {
  pairingCode: '',
  authenticated: false,
  tvState: 'waiting_pairing',
  userId: null,
  connected: true,
  error: null,
  reconnectAttempts: 0,
  isReconnecting: false,
  isPostUnpair: false,
  onRetryCodeGeneration: () => {},
};
/**
 * The id is longer than eight characters, so that the success view has something to cut: it shows
 * a1b2c3d4 and three dots.
 */
const paired = { authenticated: true, tvState: 'paired', userId: 'a1b2c3d4-e5f6' } as const;

/**
 * The code counts as expired at exactly 0 seconds. PairingScreen hands on only isExpired and
 * timeRemaining, so the two timestamps can stay 0.
 */
function codeWith(timeRemaining: number): Partial<PairingScreenProps> {
  const isExpired = timeRemaining === 0;
  const pairingCodeMetadata = { code: '482915', createdAt: 0, expiresAt: 0, isExpired, timeRemaining };
  return { pairingCode: '482915', pairingCodeMetadata };
}

const CODE_TITLE = 'Código de Pareamento';
const INSTRUCTIONS = [
  'Digite este código em painel.quenvaris.com',
  'Ainda não tem conta? Crie uma gratuita em painel.quenvaris.com/cadastro',
];
/**
 * The badge's text while nobody is logged in. Cases with a login spell theirs out, since the lock
 * differs.
 */
const ONLINE = 'Conectado  ·  🔓 Não autenticado';
const OFFLINE = 'Desconectado  ·  🔓 Não autenticado';
const SUCCESS = ['TV Autenticada', '✅', 'Pareamento realizado com sucesso!', 'Usuário: a1b2c3d4...'];

// Each row has a name, the props that differ from the fresh screen, and the texts expected from
// top to bottom. The rows also fix which state wins: a failed request hides the old code but not
// its countdown, and a login hides both, even when the code and its metadata are still there.
test.each<[string, Partial<PairingScreenProps>, string[]]>([
  ['no code yet', {}, [CODE_TITLE, '------', 'Aguardando código de pareamento...', ONLINE]],
  [
    'a code of a wrong length',
    { pairingCode: '1234567' },
    [CODE_TITLE, '1234567', 'Aguardando código de pareamento...', ONLINE],
  ],
  ['a code', codeWith(243), [CODE_TITLE, '482915', ...INSTRUCTIONS, 'Código expira em 243s', ONLINE]],
  [
    'an expired code',
    codeWith(0),
    [
      CODE_TITLE,
      '482915',
      ...INSTRUCTIONS,
      'Código expira em 0s',
      '⏰ Código expirado — gerando novo código…',
      ONLINE,
    ],
  ],
  [
    'a request for a code',
    { isGeneratingCode: true, codeGenerationTimeout: 12 },
    [CODE_TITLE, 'Gerando código de pareamento...', '⏱️ Timeout em 12s', ONLINE],
  ],
  [
    'a request after an unpair',
    { isGeneratingCode: true, isPostUnpair: true },
    [CODE_TITLE, 'Removendo TV e preparando novo pareamento...', ONLINE],
  ],
  [
    'a failed request beside an old code',
    { ...codeWith(20), codeGenerationError: 'Sem resposta', error: 'só no log' },
    [CODE_TITLE, '⚠️', 'Sem resposta', 'Tentar Novamente', 'Código expira em 20s', ONLINE],
  ],
  [
    'a lost connection',
    { connected: false, reconnectAttempts: 3 },
    [CODE_TITLE, '------', 'Aguardando código de pareamento...', OFFLINE, '🔄 Tentativa 3/50'],
  ],
  [
    'an attempt to connect after others',
    { connected: false, reconnectAttempts: 3, isReconnecting: true },
    [CODE_TITLE, '------', 'Aguardando código de pareamento...', OFFLINE, '🔄 Tentativa 3/50'],
  ],
  [
    'a pause between two attempts',
    { connected: false, reconnectAttempts: 3, isReconnecting: true, nextReconnectIn: 8 },
    [CODE_TITLE, '------', 'Aguardando código de pareamento...', OFFLINE, '🔄 Reconectando em 8s'],
  ],
  [
    'a login that the server has yet to confirm',
    { ...codeWith(100), authenticated: true, tvState: 'connecting' },
    ['Aguardando confirmação...', 'Aguardando confirmação de pareamento...', 'Conectado  ·  🔐 Autenticado'],
  ],
  [
    'a paired screen that lost its connection',
    { ...codeWith(100), ...paired, connected: false },
    ['Reconectando...', 'Autenticado. Reconectando ao servidor...', 'Desconectado  ·  🔐 Autenticado'],
  ],
  ['a paired screen', paired, [...SUCCESS, 'Aguardando lista de mídias...', 'Conectado  ·  🔐 Autenticado']],
  [
    'a paired screen without media',
    { ...paired, orphanMessage: 'Nenhuma mídia' },
    [...SUCCESS, 'Nenhuma mídia', 'Conectado  ·  🔐 Autenticado'],
  ],
])('%s', (_name, state, texts) => {
  const { container } = render(<PairingScreen {...fresh} {...state} />);
  // The whole text is compared, so a text too many or in the wrong place fails as well as a
  // missing one. That is how the row with an error meant for the log proves that it isn't shown.
  expect(container.textContent).toBe(['Quenvaris TV', ...texts].join(''));
});

test('a screen reader hears the code letter by letter, its time and the state of the screen', () => {
  render(<PairingScreen {...fresh} {...codeWith(150)} connected={false} />);
  // With spaces between them the digits are read one at a time, not as a single number of six
  // digits.
  screen.getByLabelText('Código de pareamento: 4 8 2 9 1 5');
  screen.getByLabelText('Desconectado, não autenticado');
  const bar = screen.getByRole('progressbar', { name: 'Código expira em 150 segundos' });
  // The value is not the seconds left: with 150 seconds in its name the bar stands at 50.
  expect(bar.getAttribute('aria-valuenow')).toBe('50');
});

test('the retry button has the focus, retries once, and rests while the screen tries', () => {
  const retry = vi.fn();
  const failed = { ...fresh, codeGenerationError: 'Sem resposta', onRetryCodeGeneration: retry };
  const { rerender } = render(<PairingScreen {...failed} />);
  screen.getByRole('alert', { name: 'Erro: Sem resposta' });
  const button = () => screen.getByRole('button');
  // Nothing has been pressed or focused before this: the button takes the focus by itself when it
  // appears, as a remote control has no pointer to reach it with.
  expect(document.activeElement).toBe(button());
  fireEvent.click(button());
  expect(retry).toHaveBeenCalledTimes(1);

  // The error stays while the new request runs, so CodeStage keeps the same button in place and
  // changes only its label.
  rerender(<PairingScreen {...failed} isGeneratingCode />);
  expect(button().textContent).toBe('Tentando novamente...');
  // A press during the attempt is swallowed, which leaves the count at one.
  fireEvent.click(button());
  expect(retry).toHaveBeenCalledTimes(1);

  // A browser takes the focus from a disabled button without a word, which would go on showing it.
  expect(button().matches(':disabled')).toBe(false);
  // When the attempt has failed too, the same button still has the focus and can be pressed again.
  rerender(<PairingScreen {...failed} />);
  expect(document.activeElement).toBe(button());
});

test('the log tells each change of the screen, not each second of its countdown', () => {
  // The screen fetches its logger when its module loads. The spy sees its calls because the same
  // name yields the same object.
  const info = vi.spyOn(getLogger('pairing-screen'), 'info');
  const { rerender } = render(<PairingScreen {...fresh} {...codeWith(100)} />);
  // The metadata is a new object, so the effect runs again, but nothing that the log compares has
  // changed.
  rerender(<PairingScreen {...fresh} {...codeWith(99)} />);
  expect(info).toHaveBeenCalledTimes(1);
  // The seconds change here too; it is the error that brings the second entry.
  rerender(<PairingScreen {...fresh} {...codeWith(98)} error="Sem rede" />);
  expect(info).toHaveBeenCalledTimes(2);
  expect(info).toHaveBeenLastCalledWith(
    '🖥️ PAIRING SCREEN STATE CHANGE',
    expect.objectContaining({ pairingCode: '482915', error: 'Sem rede', hasMetadata: true }),
  );
});
