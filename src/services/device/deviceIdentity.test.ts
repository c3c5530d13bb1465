import { describe, expect, it, vi } from 'vitest';

import type { HardwareFacts } from '../../platform';
import { createMemoryDevice } from '../../platform/memory';
import { DeviceIdentity } from './deviceIdentity';
import { classifyCoverage, hasAnyIdentifier } from './hardwareIdentity';

const identityOf = (hardware: Partial<HardwareFacts>) =>
  new DeviceIdentity(createMemoryDevice({ hardware }).hardware);

describe('the identity of the hardware', () => {
  it.each([
    ['a good one', '0123456789abcdef', '0123456789abcdef'],
    ['one with blanks around it', ' 12345678 ', '12345678'],
    ['one of 7 characters', '1234567', undefined],
    ['the one that a generation of devices shares', '9774D56D682E549C', undefined],
    ['a placeholder', 'UNKNOWN', undefined],
    ['one repeated digit in groups', '1111-1111-1111', undefined],
    ['one with other characters', '1234 5678', undefined],
  ])('takes an Android id that is %s for %3$s', (_, androidId, platformId) => {
    expect(identityOf({ androidId: () => androidId }).collectHardwareIdentity().platformId).toBe(platformId);
  });

  it('leaves out what says nothing of the device, or can not be read', () => {
    const identity = identityOf({
      brand: 'Generic',
      model: 'TV\t1',
      osBuildFingerprint: 'x'.repeat(300),
      osBuildId: 'AB',
      osInternalBuildId: null,
      androidId: () => {
        throw new Error('forbidden');
      },
    }).collectHardwareIdentity();
    expect(identity).toEqual({});
    expect(hasAnyIdentifier(identity)).toBe(false);
    expect(classifyCoverage(identity)).toBe('none');
  });

  it.each([
    [{ platformId: '12345678', osBuildId: 'ABC' }, 'primary_plus_build'],
    [{ platformId: '12345678' }, 'primary'],
    [{ brand: 'A', model: 'B' }, 'minimal'],
    [{ osBuildId: 'ABC' }, 'minimal'],
    [{ brand: 'A' }, 'none'],
  ])('covers %j as %s', (identity, coverage) => {
    expect(classifyCoverage(identity)).toBe(coverage);
  });
});

describe('the installation time', () => {
  it('is read once, and then known without waiting', async () => {
    const installedAt = vi.fn(async () => new Date(5000));
    const identity = identityOf({ installedAt });
    expect(identity.collectHardwareIdentity()).not.toHaveProperty('appInstallationTime');
    await Promise.all([identity.readInstallationTime(), identity.collectHardwareIdentityAsync()]);
    expect(identity.collectHardwareIdentity().appInstallationTime).toBe(5000);
    expect(installedAt).toHaveBeenCalledTimes(1);
  });

  it.each([
    ['0', async () => new Date(0)],
    ['no date', async () => new Date(Number.NaN)],
    ['a failure', () => Promise.reject(new Error('unknown package'))],
  ])('is unknown when the device answers with %s', async (_, installedAt) => {
    const identity = identityOf({ installedAt });
    expect(await identity.readInstallationTime()).toBeNull();
    expect(await identity.collectHardwareIdentityAsync()).not.toHaveProperty('appInstallationTime');
  });
});
