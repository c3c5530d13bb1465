import { createHash } from 'node:crypto';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { InstallCapabilities } from '../../platform';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { KeyStack } from '../remoteControl/KeyStack';
import { UpdateCoordinator } from '../restart/updateCoordinator';
import { AppLifecycleManager } from '../supervision/appLifecycle';
import { Installer } from './Installer';
import { InstallReports } from './InstallReports';
import { NativeUpdate } from './NativeUpdate';
import { createNativeUpdateStatus } from './nativeUpdateStatus';
import { PackageDownload } from './PackageDownload';
import { md5Equals } from './packageChecks';
import type { NativeUpdatePayload } from './payload';
import { PendingInstall } from './PendingInstall';

const API_HOST = 'api.quenvaris.com';
const APK = new Uint8Array(1_200_000).fill(7);
const hash = (algorithm: string) => createHash(algorithm).update(APK).digest('hex');
const CDN = 'https://media.quenvaris.com/tv.apk';
const OFFER: NativeUpdatePayload = {
  version: '1.1.0',
  versionCode: 2,
  abi: 'universal',
  url: CDN,
  md5: hash('md5'),
  signatureSha256: 'A5',
  sizeBytes: APK.length,
};
const CAPABILITIES: InstallCapabilities = {
  currentVersionCode: 1,
  signatureSha256: 'a5',
  supportedAbis: ['armeabi-v7a'],
  canSilentInstall: true,
  isDeviceOwner: true,
};

let device: MemoryDevice;
const installApk = vi.fn<(path: string, silent: boolean) => Promise<unknown>>();
const getLastInstallResult = vi.fn<() => Promise<{ status: string; message: string; at: number } | null>>();

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  installApk.mockReset().mockResolvedValue(null);
  getLastInstallResult.mockReset().mockResolvedValue(null);
  device = createMemoryDevice();
  device.server.answer(/\.apk$/, { body: APK });
});

afterEach(() => {
  vi.useRealTimers();
});

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** The native updates of one run of the application. */
function start(capabilities: Partial<InstallCapabilities> = {}) {
  device.nativeServices.provided.NativeUpdateModule = {
    getInstallCapabilities: async () => ({ ...CAPABILITIES, ...capabilities }),
    installApk,
    getLastInstallResult,
    clearLastInstallResult: async () => void getLastInstallResult.mockResolvedValue(null),
  };
  const reports: string[] = [];
  const owner = {
    token: 'secret',
    canReport: true,
    setUpdateDownloading: vi.fn(),
    setShuttingDown: vi.fn(),
    send(_type: string, data: unknown) {
      const { phase, detail } = data as { phase: string; detail?: string };
      reports.push(detail ? `${phase}: ${detail}` : phase);
      return true;
    },
  };
  const status = createNativeUpdateStatus();
  const lock = new UpdateCoordinator();
  const keys = new KeyStack(device);
  keys.start();
  const update = new NativeUpdate({
    platform: device,
    status,
    pending: new PendingInstall(device.storage),
    packages: new PackageDownload(device.files, owner, API_HOST),
    reports: new InstallReports(owner),
    owner,
    mediaDownloads: { setDownloadsEnabled: vi.fn() },
    lock,
    keys,
  });
  return { update, reports, owner, status, lock };
}

function restart(capabilities?: Partial<InstallCapabilities>) {
  const now = Date.now();
  // Which also sets the clock back to where the test began.
  vi.clearAllTimers();
  vi.setSystemTime(now);
  device = device.restart();
  device.server.answer(/\.apk$/, { body: APK });
  return start(capabilities);
}

const packagesOnDisk = () => device.files.list('file:///data/cache/native-update/').catch(() => []);

test('a package is downloaded, installed silently, and confirmed by the next start', async () => {
  const { update, reports, owner } = start();
  void update.handleOffer(OFFER);
  await pass(600);
  expect(installApk).toHaveBeenCalledExactlyOnceWith('/data/cache/native-update/update-2.apk', true);
  expect(reports).toEqual(['downloading', 'installing']);
  expect(owner.setShuttingDown).toHaveBeenLastCalledWith(true);

  const next = restart({ currentVersionCode: 2 });
  await next.update.resume();
  expect(next.reports).toEqual(['installed']);
  expect(await packagesOnDisk()).toEqual([]);
  await next.update.resume();
  expect(next.reports).toHaveLength(1);
});

test.each([
  ['never answers', () => new Promise(() => undefined), 'silent' as const, 15_600],
  ['changes nothing', () => Promise.resolve(null), 'silent' as const, 15_600],
  ['asks the person at the screen', () => Promise.resolve(null), 'assisted' as const, 600],
  ['refuses', () => Promise.reject(new Error('other certificate')), 'silent' as const, 600],
])('the screen plays on after an installer that %s', async (_, answer, installMethod, ms) => {
  installApk.mockImplementation(answer);
  const { update, owner, status, lock } = start();
  void update.handleOffer({ ...OFFER, installMethod });
  await pass(ms - 1);
  expect(owner.setShuttingDown).toHaveBeenLastCalledWith(true);
  await pass(1);
  expect(owner.setShuttingDown).toHaveBeenLastCalledWith(false);
  expect(status.getState().isInstalling).toBe(false);
  expect(lock.holder()).toBeNull();
});

test('a build that fails three times is refused, also after restarts, until another one is offered', async () => {
  installApk.mockRejectedValue(new Error('other certificate'));
  let run = start();
  for (const _ of [1, 2, 3]) {
    const offered = run.update.handleOffer(OFFER);
    await pass(600);
    await offered;
    expect(run.reports).toContain('failed: other certificate');
    run = restart();
    await pass(25 * 3_600_000);
    await run.update.resume();
  }
  await pass(7 * 86_400_000);
  await run.update.resume();
  await run.update.handleOffer(OFFER);
  expect(installApk).toHaveBeenCalledTimes(3);
  expect(run.status.getState().ineligibleReason).toContain('quarentena');

  void run.update.handleOffer({ ...OFFER, versionCode: 3 });
  await pass(600);
  expect(installApk).toHaveBeenCalledTimes(4);
});

test('what became of a build is told by the first start that the server listens to, and by no later one', async () => {
  installApk.mockRejectedValue(new Error('other certificate'));
  const first = start();
  for (const _ of [1, 2, 3]) {
    void first.update.handleOffer(OFFER);
    await pass(600);
  }
  const tellOf = async (canReport: boolean, capabilities?: Partial<InstallCapabilities>) => {
    const { update, reports, owner } = restart(capabilities);
    owner.canReport = canReport;
    await update.resume();
    return reports;
  };
  expect(await tellOf(false)).toEqual([]);
  expect(await tellOf(true)).toEqual(['failed: quarantena: install falhou 3x (circuit breaker)']);
  expect(await tellOf(true)).toEqual([]);

  const installed = { currentVersionCode: 2 };
  expect(await tellOf(false, installed)).toEqual([]);
  expect(await tellOf(true, installed)).toEqual(['installed']);
  expect(await tellOf(true, installed)).toEqual([]);
});

test('whoever is there is asked for a package once in a good day, however often it is offered', async () => {
  const asking = { canSilentInstall: false };
  let run = start(asking);
  const offer = async () => {
    void run.update.handleOffer(OFFER);
    await pass(600);
  };
  for (let hour = 0; hour < 96; hour += 4) {
    if (hour % 24 === 0) run = restart(asking);
    await offer();
    vi.setSystemTime(Date.now() + 4 * 3_600_000);
  }
  expect(installApk).toHaveBeenCalledTimes(4);
});

test('an offer that was refused for lack of people comes back with the first key', async () => {
  const { update } = start({ canSilentInstall: false });
  const offer = async () => {
    void update.handleOffer(OFFER);
    await pass(600);
  };
  await offer();
  await pass(3_600_000);
  await offer();
  expect(installApk).toHaveBeenCalledOnce();
  for (const _ of [1, 2, 3]) {
    device.remoteControl.press('up');
    await pass(60_000);
  }
  expect(installApk).toHaveBeenCalledTimes(2);
});

test('a package that nobody was there to confirm is no failed one, and the next person is asked', async () => {
  const { update, reports } = start({ canSilentInstall: false });
  for (let day = 0; day < 10; day += 2) {
    vi.setSystemTime(Date.UTC(2026, 0, 5 + day));
    void update.handleOffer(OFFER);
    await pass(600);
  }
  vi.setSystemTime(Date.now() + 3_600_000);
  void update.handleOffer(OFFER);
  await pass(600);
  expect(installApk).toHaveBeenCalledTimes(5);
  device.remoteControl.press('up');
  await pass(600);
  expect(installApk).toHaveBeenCalledTimes(6);
  expect(reports).not.toContainEqual(expect.stringContaining('failed'));
});

test('whoever has just used the remote control is asked with the next offer, and not with each', async () => {
  const { update } = start({ canSilentInstall: false });
  const questionsAfter = async (minutes: number) => {
    await pass(minutes * 60_000);
    void update.handleOffer(OFFER);
    await pass(600);
    return installApk.mock.calls.length;
  };
  expect(await questionsAfter(0)).toBe(1);
  expect(await questionsAfter(60)).toBe(1);
  device.remoteControl.press('up');
  expect(await questionsAfter(4)).toBe(2);
  device.remoteControl.press('up');
  expect(await questionsAfter(4)).toBe(2);
  expect(await questionsAfter(60)).toBe(2);
});

test('a package that was announced with a wrong digest is taken when it is put right', async () => {
  const { update, status } = start();
  const mistaken = { ...OFFER, md5: '0'.repeat(32) };
  for (const _ of [1, 2, 3, 4]) await update.handleOffer(mistaken);
  expect(status.getState().ineligibleReason).toContain('quarentena');
  void update.handleOffer(OFFER);
  await pass(600);
  expect(installApk).toHaveBeenCalledOnce();
});

test("the question of an assisted installation is an expected absence, until the system won't even ask", async () => {
  const lifecycle = new AppLifecycleManager(device.applicationState);
  const heard: boolean[] = [];
  lifecycle.subscribe(({ phase, isExpected }) => phase === 'background' && heard.push(isExpected));
  const install = async (method: 'silent' | 'assisted', answer: () => Promise<unknown>) => {
    installApk.mockImplementation(answer);
    const native = device.nativeServices.find('NativeUpdateModule');
    if (!native) throw new Error('No installer');
    void new Installer(native, lifecycle).install('file:///a.apk', method).catch(() => undefined);
    await pass(0);
    device.applicationState.change('background');
    device.applicationState.change('active');
    await pass(1500);
  };
  start();
  await install('assisted', async () => null);
  await install('assisted', () => Promise.reject(new Error('not allowed')));
  await install('silent', async () => null);
  expect(heard).toEqual([true, false, false]);
});

test('a download that the network has ended goes on with the next connection, and the server hears of both', async () => {
  device.server.answer(CDN, { body: APK, breakAfter: 1000 });
  const { update, reports, owner } = start();
  owner.canReport = false;
  await update.handleOffer(OFFER);
  expect(reports).toEqual([]);
  expect(await packagesOnDisk()).toEqual([]);

  device.server.answer(CDN, { body: APK });
  owner.canReport = true;
  void update.resume();
  await pass(600);
  expect(reports).toEqual(['downloading', 'failed: Network request failed', 'downloading', 'installing']);
  expect(installApk).toHaveBeenCalledOnce();
});

test('a package whose server fails is tried again by itself, with growing pauses', async () => {
  device.server.answer(CDN, { status: 503 });
  const { update } = start();
  await update.handleOffer(OFFER);
  await pass(8 * 3_600_000);
  expect(device.server.requests).toHaveLength(4);
  device.server.answer(CDN, { body: APK });
  await pass(8 * 3_600_000);
  expect(installApk).toHaveBeenCalledOnce();
});

test('an offer that comes while the start still looks back is taken', async () => {
  const { update } = start();
  getLastInstallResult.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 100, null)));
  void update.resume();
  void update.handleOffer(OFFER);
  await pass(800);
  expect(installApk).toHaveBeenCalledOnce();
});

test('the server hears at once why a silent installation came to nothing', async () => {
  const { update, reports } = start();
  const offered = update.handleOffer(OFFER);
  await pass(1000);
  getLastInstallResult.mockResolvedValue({ status: '4', message: 'INVALID', at: 0 });
  await pass(20_000);
  await offered;
  expect(reports).toEqual(['downloading', 'installing', 'failed: package_installer_status_4: INVALID']);
});

test('power lost at any step of an update ends in a next start that goes on with it', async () => {
  for (const writes of [3, 4, 5, 6, 7]) {
    device = createMemoryDevice();
    device.server.answer(/\.apk$/, { body: APK });
    installApk.mockClear();
    const { update } = start();
    const outage = device.losePower(writes, async () => {
      await update.handleOffer(OFFER);
    });
    await pass(20_000);
    device = await outage;
    const next = restart();
    void next.update.resume();
    await pass(20_000);
    expect(installApk, `after ${writes} writes`).toHaveBeenCalled();
  }
});

test('what the screen has already is refused without a word to the server', async () => {
  const { update, status, reports } = start();
  await update.handleOffer({ ...OFFER, versionCode: 1 });
  expect(status.getState().ineligibleReason).toContain('versionCode 1 <= atual 1 (downgrade)');
  expect(reports).toEqual([]);
});

test.each<[string, Partial<NativeUpdatePayload>, string]>([
  ['another certificate', { signatureSha256: 'b6' }, 'signatureHash diverge'],
  ['another processor', { abi: 'x86_64' }, 'ABI x86_64 incompatível'],
  ['an address that anybody can answer for', { url: 'http://media.quenvaris.com/tv.apk' }, 'sem https'],
])('%s is refused before the download, and the server hears why', async (_, change, reason) => {
  const { update, reports } = start();
  await update.handleOffer({ ...OFFER, ...change });
  expect(reports).toEqual([expect.stringContaining(reason)]);
  expect(device.server.requests).toEqual([]);
});

test.each<[string, object]>([
  ['without a digest', { md5: null }],
  ['with a SHA-256 alone', { md5: null, sha256: hash('sha256').toUpperCase() }],
  ['as its catalogue offers it by default', { md5: null, installMethod: 'auto' }],
])(
  'a package from another server is installed %s, since the device checks who has signed it',
  async (_, change) => {
    const { update } = start();
    // Some packages are too large for this.
    vi.spyOn(device.files, 'sha256').mockResolvedValue(null);
    void update.handleOffer({ ...OFFER, ...change });
    await pass(600);
    expect(installApk).toHaveBeenCalledOnce();
  },
);

test.each<[string, Partial<NativeUpdatePayload>, object, string]>([
  ['another size', { sizeBytes: 1_300_000 }, {}, 'tamanho divergente'],
  ['another MD5', { md5: '0'.repeat(32) }, {}, 'MD5 do APK não confere'],
  ['another SHA-256', { sha256: '0'.repeat(64) }, {}, 'SHA-256 do APK não confere'],
  ["a portal's page", {}, { headers: { 'Content-Type': 'text/html; charset=utf-8' } }, 'não-APK'],
  ['a refusal', {}, { status: 403 }, 'HTTP 403'],
])('%s is not installed, and leaves nothing on the disk', async (_, change, answer, reason) => {
  device.server.answer(CDN, { body: APK, ...answer });
  const { update, reports } = start();
  await update.handleOffer({ ...OFFER, ...change });
  expect(reports.at(-1)).toContain(reason);
  expect(installApk).not.toHaveBeenCalled();
  expect(await packagesOnDisk()).toEqual([]);
});

test('only the API host sees the token', async () => {
  const { update } = start();
  void update.handleOffer(OFFER);
  await pass(20_000);
  void update.handleOffer({ ...OFFER, versionCode: 3, md5: null, url: `https://${API_HOST}/tv.apk` });
  await pass(600);
  expect(device.server.requests.map(({ headers }) => headers['authorization'])).toEqual([
    undefined,
    'Bearer secret',
  ]);
  expect(installApk).toHaveBeenCalledTimes(2);
});

test('a full disk ends in a report, and the update comes when there is room again', async () => {
  const { capacity } = device.files.disk;
  device.files.fillDisk();
  const { update, reports } = start();
  await update.handleOffer(OFFER);
  expect(reports).toEqual(['failed: espaço insuficiente']);
  device.files.disk.capacity = capacity;
  await pass(2 * 3_600_000);
  expect(installApk).toHaveBeenCalledOnce();
});

test('a digest matches in either of its forms', () => {
  const base64 = createHash('md5').update(APK).digest('base64');
  expect(md5Equals(base64, hash('md5').toUpperCase())).toBe(true);
  expect(md5Equals('not a digest', 'not a digest')).toBe(false);
});
