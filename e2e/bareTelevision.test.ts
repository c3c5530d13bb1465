import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

import { expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../simulator/service/media/playlists';
import { BareTelevision } from './BareTelevision';

const BUNDLES = path.join(import.meta.dirname, '../dist/logic/_expo/static/js/android');

const showsPicture = (television: BareTelevision) =>
  vi.waitFor(
    () => expect(television.pictures, television.log.slice(-5).join('\n')).toContain('/media_cache/'),
    {
      timeout: 20_000,
      interval: 100,
    },
  );

test('a television’s own logic pairs and shows pictures, also from its cache, with nothing but what a television has', async () => {
  const [bundle = ''] = readdirSync(BUNDLES);
  const television = new BareTelevision(readFileSync(path.join(BUNDLES, bundle), 'utf8'));
  const { server } = television;
  server.screens.firstPlaylist = numberedPlaylist(2);
  await vi.waitFor(() => expect(server.pair(/\b\d{6}\b/.exec(television.text)?.[0] ?? '')).toBeTruthy(), {
    timeout: 20_000,
    interval: 100,
  });
  await showsPicture(television);
  expect(television.log.filter((line) => line.includes('[ERROR]'))).toEqual([]);

  server.conditions.reachability = 'refuse';
  await showsPicture(television.restart());
});
