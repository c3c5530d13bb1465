import { describe, expect, it, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { getLogger } from '../logging/getLogger';
import { AppCapabilities, collectNativeModuleFlags } from './appCapabilities';
import { AppSignature } from './appSignature';

describe('the capabilities of a package', () => {
  it('are those of the native services that it has', async () => {
    const { nativeServices } = createMemoryDevice();
    nativeServices.provided.RemoteAdbModule = { execShell: vi.fn() };
    const warn = vi.spyOn(getLogger('app-capabilities'), 'warn');
    const capabilities = new AppCapabilities(nativeServices);
    expect(capabilities.isFeatureAvailable('secretCombos')).toBe(true);
    expect(capabilities.isFeatureAvailable('remoteTerminal')).toBe(false);

    const { features } = await capabilities.detectCapabilities();

    expect(features).toMatchObject({ remoteTerminal: true, nativeAppUpdate: false, secretCombos: true });
    expect(capabilities.isFeatureAvailable('remoteTerminal')).toBe(true);
    expect(warn).toHaveBeenCalledExactlyOnceWith(
      '6 native module(s) NOT available',
      expect.objectContaining({
        missing: expect.arrayContaining([
          expect.objectContaining({ name: 'NativeUpdateModule', addedInBuild: '2026-06-07' }),
        ]) as unknown,
      }),
    );
  });

  it('are none when the package can not even be asked', () => {
    const { nativeServices } = createMemoryDevice();
    vi.spyOn(nativeServices, 'find').mockImplementation(() => {
      throw new Error('no such registry');
    });
    expect(Object.values(collectNativeModuleFlags(nativeServices))).not.toContain(true);
  });
});

describe('the signature of the package', () => {
  const prime = async (readHash?: () => Promise<string | null>) => {
    const { nativeServices } = createMemoryDevice();
    nativeServices.provided.NativeUpdateModule = {
      getInstallCapabilities: vi.fn(),
      installApk: vi.fn(),
      ...(readHash && { getInstalledSignatureSha256: readHash }),
    };
    const signature = new AppSignature(nativeServices);
    await signature.primeAppSignature();
    return signature.getAppSignatureSync();
  };

  it.each([
    ['an upper-case hash', async () => 'AB12', 'ab12'],
    ['an empty answer', async () => '', null],
    ['a failure', () => Promise.reject(new Error('broken')), null],
    ['an older service', undefined, null],
  ])('with %s is %3$s', async (_, readHash, expected) => {
    expect(await prime(readHash)).toBe(expected);
  });
});
