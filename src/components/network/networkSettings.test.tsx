// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../platform/current';
import { keyStack } from '../../services/remoteControl/KeyStack';
import { useNetworkSettingsStore } from '../../stores/networkSettingsStore';
import CurrentConnectionCard from './CurrentConnectionCard';
import NetworkSettingsModal from './NetworkSettingsModal';

// Ends the movements of the drawing library at once.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'test'));

/**
 * Android's notation for a network's abilities. A row with this text is named protegida, one with
 * [ESS] alone aberta.
 */
const PROTECTED = '[WPA2-PSK-CCMP][ESS]';

beforeAll(() => keyStack.start());

// The device and the store are reset before the modal is rendered, so it starts closed and reads
// nothing left over from the test before.
beforeEach(() => {
  vi.useFakeTimers();
  device.reset();
  // Level 28 is Android 9, where the app joins networks itself; the test of newer televisions
  // raises it to 31.
  device.intents.androidApiLevel = 28;
  device.network.change({ isConnected: true });
  // A test may leave a call hanging, as the one about presence does with connect; this frees it
  // for the next.
  device.wifi.heal();
  device.wifi.isLocationOn = true;
  device.wifi.joined = 'Loja';
  device.wifi.networks = [
    { SSID: 'Loja', level: -45, frequency: 5180, capabilities: PROTECTED, password: 'segredo' },
    { SSID: 'Escritório', level: -60, frequency: 2437, capabilities: PROTECTED, password: 'senha123' },
  ];
  Object.assign(device.permissions, { isGranted: true, answer: 'granted', questions: 0 });
  useNetworkSettingsStore.getState().reset();
  render(<NetworkSettingsModal />);
});

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Moves the fake clock on and lets the promises between the timers settle; act makes React draw
 * the outcome before the test looks.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const open = async () => {
  await act(() => useNetworkSettingsStore.getState().openModal());
  await pass(100);
};
const press = async (name: string) => {
  fireEvent.click(screen.getByRole('button', { name }));
  await pass(100);
};
const back = async () => {
  await act(async () => device.remoteControl.press('back'));
  await pass(400);
};
/**
 * Compares with the whole text of an element, not a part, and throws if two elements carry it.
 */
const shows = (text: string) => screen.queryByText(text) !== null;
const type = (text: string) => fireEvent.change(screen.getByLabelText('Senha'), { target: { value: text } });

const choose = async (name: string) => {
  await press('Ver redes disponíveis');
  await press(name);
};
/**
 * The percentages in these tests fit 2 × (level + 100), held at 100: a level of -60 gives 80, -80
 * gives 40, and -45 would give 110 but reads 100.
 */
const OFFICE = 'Rede Escritório, 80% de sinal, protegida';

test('somebody joins a network with its password, and finds it in use', async () => {
  await open();
  expect(shows('Loja')).toBe(true);
  await choose(OFFICE);
  // Pressed with an empty field: nothing may happen, so the television is still in its old
  // network.
  await press('Conectar');
  expect(device.wifi.joined).toBe('Loja');
  type('senha123');
  await press('Conectar');
  await pass(5000);
  expect(shows('Conectar a Rede')).toBe(false);
  expect(
    screen.getByRole('button', { name: 'Rede Escritório, 80% de sinal, conectado, protegida' }),
  ).toBeTruthy();
  // The password doesn't stay in the store once it has served.
  expect(useNetworkSettingsStore.getState().passwordInput).toBe('');
});

test('an open network is joined at once, by one attempt however often somebody presses', async () => {
  device.wifi.networks.push({ SSID: 'Praça', level: -80, capabilities: '[ESS]' });
  const connect = vi.spyOn(device.wifi, 'connect');
  await open();
  await choose('Rede Praça, 40% de sinal, aberta');
  // Comes while the first attempt is still running, which the list shows as Buscando...; the count
  // below proves that it starts no second one.
  await press('Rede Praça, 40% de sinal, aberta');
  expect(screen.getByRole('button', { name: 'Buscando...' })).toBeTruthy();
  await pass(5000);
  expect(screen.getByRole('button', { name: 'Rede Praça, 40% de sinal, conectado, aberta' })).toBeTruthy();
  expect(connect).toHaveBeenCalledTimes(1);
  connect.mockRestore();
});

test('a wrong password that costs the network says so, and offers the settings and the way back', async () => {
  await open();
  await choose(OFFICE);
  type('errada');
  // The settings button in the dialog needs a lost connection as well as an error, so the network
  // goes before the attempt fails.
  device.network.change({ isConnected: false });
  await press('Conectar');
  await pass(20_000);
  // Once only: the same error also feeds the banner, but the panel that holds it isn't mounted
  // under the list.
  expect(screen.getAllByText(/Failed to connect.*A TV ficou sem a rede "Loja"/)).toHaveLength(1);
  expect(screen.getByRole('button', { name: 'Abrir Configuracoes' })).toBeTruthy();
  await back();
  expect(screen.getByRole('button', { name: 'Rede Loja, 100% de sinal, protegida' })).toBeTruthy();
});

test('the row that was visited last stays marked while the focus is on the buttons above', async () => {
  await open();
  await press('Ver redes disponíveis');
  const row = screen.getByRole('button', { name: OFFICE });
  const plain = row.innerHTML;
  act(() => row.focus());
  const marked = row.innerHTML;
  expect(marked).not.toBe(plain);
  act(() => screen.getByRole('button', { name: 'Voltar' }).focus());
  expect(row.innerHTML).toBe(marked);
});

test('Back leaves one window after the other', async () => {
  await open();
  await choose(OFFICE);
  const windows = () => screen.queryAllByRole('dialog').map((each) => each.getAttribute('aria-label'));
  // Document order puts the list before the dialog. The panel is missing because it isn't mounted
  // while the list is shown.
  expect(windows()).toEqual(['Redes Disponiveis', 'Conectar a Rede']);
  await back();
  expect(document.activeElement?.getAttribute('aria-label')).toBe(OFFICE);
  expect(windows()).toEqual(['Redes Disponiveis']);
  await back();
  expect(windows()).toEqual(['Configuracoes de Rede']);
  await back();
  expect(windows()).toEqual([]);
});

test('a scan that ends while somebody types a password leaves the focus alone, and so does the keyboard’s OK', async () => {
  await open();
  await choose(OFFICE);
  await pass(400);
  const focused = () => document.activeElement?.getAttribute('aria-label');
  expect(focused()).toBe('Senha');
  device.wifi.networks = [...device.wifi.networks, { SSID: 'Praça', level: -80, capabilities: '[ESS]' }];
  // Ends under the open dialog, where the list holds its old rows; the last line of the test sees
  // the new network only after Back.
  await act(() => useNetworkSettingsStore.getState().scanNetworks());
  expect(focused()).toBe('Senha');
  // Enter stands for the keyboard's "done": it submits the field, and Conectar then asks for the
  // focus.
  fireEvent.keyDown(screen.getByLabelText('Senha'), { key: 'Enter' });
  await pass(100);
  expect(focused()).toBe('Conectar');
  await back();
  expect(shows('Praça')).toBe(true);
});

test('while the panel is open, no key stands in the log', async () => {
  expect(keyStack.hidesKeys).toBe(false);
  await open();
  expect(keyStack.hidesKeys).toBe(true);
  await back();
  expect(keyStack.hidesKeys).toBe(false);
});

test('letters count as somebody’s presence, and a running attempt isn’t cut short', async () => {
  await open();
  await choose(OFFICE);
  await pass(290_000);
  // One letter between two waits of 290 seconds. The panel still stands after 580 seconds because
  // the letter counted as a sign of life.
  type('s');
  await pass(290_000);
  expect(shows('Conectar a Rede')).toBe(true);
  device.wifi.hang('connect');
  await press('Conectar');
  // By now the letter lies some 319 seconds back, and the running attempt keeps the window open.
  await pass(29_000);
  expect(shows('Conectar a Rede')).toBe(true);
  await pass(330_000);
  expect(screen.queryAllByRole('dialog')).toEqual([]);
});

test('a call that hung doesn’t lock the panel', async () => {
  device.wifi.hang('rescan');
  device.wifi.hang('lastScan');
  await open();
  await press('Ver redes disponíveis');
  expect(shows('Buscando redes WiFi...')).toBe(true);
  await pass(30_000);
  // Without this the second attempt would hang like the first.
  device.wifi.heal();
  await press('🔄 Tentar Novamente');
  expect(screen.getByRole('button', { name: OFFICE })).toBeTruthy();
});

/** Somebody is away from the player for so long. */
const leaveFor = async (ms: number) => {
  // The second that passes at the end leaves room for the listener's delay of 300 ms before it
  // scans.
  await act(async () => device.applicationState.change('background'));
  await pass(ms);
  await act(async () => device.applicationState.change('active'));
  await pass(1000);
};

test('with the location service off it scans again when somebody comes back from the settings', async () => {
  device.wifi.isLocationOn = false;
  await open();
  expect(shows('Servico de Localizacao desligado. Ligue nas Configuracoes do Android.')).toBe(true);
  device.wifi.isLocationOn = true;
  // 400 ms is below the shortest visit of 500 ms, so this return doesn't scan; the one of 2000 ms
  // does.
  await leaveFor(400);
  expect(useNetworkSettingsStore.getState().networks).toEqual([]);
  await leaveFor(2000);
  expect(useNetworkSettingsStore.getState().networks).toHaveLength(2);
  expect(shows('Abrir Config. Localizacao')).toBe(false);
});

test('a refused permission is asked for twice, and not again when the question is gone', async () => {
  Object.assign(device.permissions, { isGranted: false, answer: 'denied' });
  // Bound before the spy takes the method's place; looked up later, it would be the replacement,
  // which would call itself without end.
  const ask = device.permissions.requestFineLocation.bind(device.permissions);
  vi.spyOn(device.permissions, 'requestFineLocation').mockImplementation(async () => {
    // The question puts the app in the background for 2 seconds, long enough to pass for a visit
    // to the settings. The error text below names localizacao too, so it is the listener's note of
    // the app's own question that prevents another round.
    device.applicationState.change('background');
    await new Promise((resolve) => setTimeout(resolve, 2000));
    const answer = await ask();
    device.applicationState.change('active');
    return answer;
  });
  await open();
  await pass(60_000);
  expect(device.permissions.questions).toBe(2);
  expect(screen.getByRole('alert').textContent).toContain('Permissao de localizacao necessaria');
  await press('Abrir Permissoes');
  expect(device.intents.opened.at(-1)).toBe('own settings');
  await act(async () => device.applicationState.change('active'));
});

test('newer televisions show their own settings', async () => {
  device.intents.androidApiLevel = 31;
  await act(async () => void useNetworkSettingsStore.getState().openModal());
  await pass(100);
  expect(device.intents.opened.at(-1)).toBe('android.settings.WIFI_SETTINGS');
  expect(screen.queryAllByRole('dialog')).toEqual([]);
  await act(async () => device.applicationState.change('active'));
});

test.each([
  [{ isConnected: false }, ['Sem conexao WiFi', 'Android API 19 | Controle Total']],
  [{ isConnected: true }, ['Rede WiFi Conectada', 'IP: N/A', 'Nome da rede indisponivel (modo limitado)']],
  [
    { isConnected: true, ssid: 'Loja', signalStrength: -65, frequency: 6000, ip: '10.0.0.2' },
    ['Loja', 'Sinal: 70% | IP: 10.0.0.2', '5GHz'],
  ],
])('the card of %o', (connection, texts) => {
  // Stands beside the closed modal, which draws nothing. Each row of the table overrides only the
  // nulls it is concerned with.
  render(
    <CurrentConnectionCard
      connection={{
        ssid: null,
        bssid: null,
        ip: null,
        signalStrength: null,
        frequency: null,
        linkSpeed: null,
        ...connection,
      }}
      capabilities={{
        canConnectProgrammatically: true,
        canToggleWifi: true,
        canForgetNetwork: true,
        canScanNetworks: true,
        canSuggestNetworks: false,
        requiresSettingsForConnect: false,
        androidVersion: 19,
        isLegacyMode: true,
      }}
    />,
  );
  // Collects the texts that are missing, so a failure names them.
  expect(texts.filter((text) => !shows(text))).toEqual([]);
});
