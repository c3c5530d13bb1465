// @vitest-environment happy-dom
import { cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../platform/current';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { useMediaCacheVerification } from './useMediaCacheVerification';

beforeEach(() => device.reset());
afterEach(cleanup);

test('the file of an item that plays alone is looked for at every round', async () => {
  const localPath = `${mediaCacheService.getCacheDirectory()}pao.mp4`;
  const media: Media = { id: 'pao', type: 'video', localPath, isDownloaded: true };
  // The stub hands the media back unchanged, so a report is counted without the cache acting on
  // it.
  const report = vi.spyOn(mediaCacheService, 'reportUnplayableFile').mockImplementation(async (file) => file);
  // Its next version is on the way.
  vi.spyOn(mediaCacheService, 'isDownloadInProgress').mockReturnValue(true);
  device.files.put(localPath, 'film');
  // The round is the only prop and the media stays the same object, so nothing but the showing
  // number can set off a new look.
  const { result, rerender } = renderHook((round: number) => useMediaCacheVerification(media, round), {
    initialProps: 1,
  });
  await waitFor(() =>
    expect(result.current).toMatchObject({ localPathVerified: true, verifiedLocalPath: localPath }),
  );

  await device.files.delete(localPath);
  rerender(2);
  // The second look hasn't ended yet, so the answer of the first still holds instead of falling
  // back to null.
  expect(result.current.localPathVerified).toBe(true);
  await waitFor(() =>
    expect(result.current).toMatchObject({ localPathVerified: false, verifiedLocalPath: null }),
  );
  // Round 1 found the file and reported nothing; round 2 makes the one report.
  expect(report).toHaveBeenCalledExactlyOnceWith(media);

  // A failed look isn't final: with the file back under the same path, round 3 finds it.
  device.files.put(localPath, 'film');
  rerender(3);
  await waitFor(() => expect(result.current.localPathVerified).toBe(true));
});
