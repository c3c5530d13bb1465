import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { samplePlaylist, type Playlist } from '../simulator/service/media/playlists';
import { Television } from './Television';

const PATIENCE = { timeout: 45_000, interval: 50 };

let tv: Television;

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

/** Digests of the media files that the television holds under their final names. */
function heldFiles(): string[] {
  const folder = path.join(tv.folder, 'documents', 'media_cache');
  return readdirSync(folder)
    .filter((name) => !/\.(tmp|partial)$/.test(name))
    .map((name) =>
      createHash('sha256')
        .update(readFileSync(path.join(folder, name)))
        .digest('hex'),
    )
    .sort();
}

const filesOf = (playlist: Playlist) => playlist.map((item) => String(item['deliverySha256'])).sort();

async function pair(): Promise<string> {
  return tv.service.pair(await tv.pairingCode())?.tvId ?? '';
}

test('files appear whole or not at all, while connections are cut in the middle of them', async () => {
  tv.service.conditions.mediaTrouble = 'cut';
  await pair();
  const wanted = filesOf(samplePlaylist());
  await vi.waitUntil(() => {
    const held = heldFiles();
    expect(wanted).toEqual(expect.arrayContaining(held));
    // Two files come at a time: both have been cut twice.
    if (tv.service.reports.of('media_download_started').count >= 4) tv.service.recover();
    return held.length === wanted.length;
  }, PATIENCE);
  await tv.plays();
});

test('the files follow the playlist, and play on without the service', async () => {
  const tvId = await pair();
  await vi.waitUntil(() => heldFiles().length === samplePlaylist().length, PATIENCE);

  tv.service.changePlaylist(tvId, 'amostra-1', 'remove');
  tv.service.changePlaylist(tvId, 'amostra-3', 'replace');
  const wanted = filesOf(tv.service.screens.find(tvId)?.playlist ?? []);
  await vi.waitFor(() => expect(heldFiles()).toEqual(wanted), PATIENCE);

  tv.service.conditions.reachability = 'refuse';
  tv.service.drop();
  await tv.losePower();
  await tv.plays();
  expect(heldFiles()).toEqual(wanted);
});
