import { createHash } from 'node:crypto';

import { mediaFile, SAMPLES, type Sample } from './files';

/** Files come from a host of their own, as they do from the service. */
export const MEDIA_ADDRESS = 'https://media.quenvaris.com/media/';

/** The longest playlist that can be asked for. */
const MAX_ITEMS = 10_000;

const SCHEDULE_DELAY_MS = 120_000;

export interface PlaylistItem {
  readonly id: string;
  readonly title: string;
  readonly type: 'image' | 'video';
  readonly url: string;
  readonly order: number;
  readonly [field: string]: unknown;
}

export type Playlist = readonly PlaylistItem[];

let samples: Playlist | undefined;

export function samplePlaylist(): Playlist {
  samples ??= SAMPLES.map((sample, order) => describe(`amostra-${order + 1}`, sample, order));
  return samples;
}

/** Small pictures that show their number: as many as a test or a benchmark needs. */
export function numberedPlaylist(count: number): Playlist {
  return Array.from({ length: Math.min(count, MAX_ITEMS) }, (_, order) => {
    const number = order + 1;
    const file = `numero-${number}.svg`;
    return describe(
      `numero-${number}`,
      { file, title: `Número ${number}`, type: 'image', seconds: 5 },
      order,
    );
  });
}

/** What the owner does to one item. `replace`: another file under the same path, as after an optimisation. */
export const PLAYLIST_CHANGES = ['first', 'remove', 'replace', 'schedule'] as const;

export type PlaylistChange = (typeof PLAYLIST_CHANGES)[number];

/** Null when the playlist has no such item. */
export function changed(
  playlist: Playlist,
  id: string,
  change: PlaylistChange,
  now: number,
): Playlist | null {
  const item = playlist.find((each) => each.id === id);
  if (!item) return null;
  const others = playlist.filter((each) => each !== item);
  const exchange = (next: PlaylistItem) => playlist.map((each) => (each === item ? next : each));
  switch (change) {
    case 'first':
      return [item, ...others].map((each, order) => ({ ...each, order }));
    case 'remove':
      return others.map((each, order) => ({ ...each, order }));
    case 'replace':
      return exchange(nextVersion(item, now));
    case 'schedule':
      return exchange({ ...item, scheduleStart: new Date(now + SCHEDULE_DELAY_MS).toISOString() });
  }
}

/** The file that an address leads to, with its version. */
export function addressed(url: URL): { name: string; version: number } {
  const end = url.pathname.slice(url.pathname.lastIndexOf('/') + 1);
  return {
    name: SAMPLES.find(({ address }) => address === end)?.file ?? end,
    version: Number(url.searchParams.get('versao')) || 0,
  };
}

function describe(
  id: string,
  { file, title, type, seconds, address = file }: Sample,
  order: number,
): PlaylistItem {
  return {
    id,
    title,
    name: title,
    type,
    url: MEDIA_ADDRESS + address,
    mimetype: file.endsWith('.svg') ? 'image/svg+xml' : type === 'video' ? 'video/mp4' : 'image/jpeg',
    ...factsOf(file, 0),
    displayDuration: seconds,
    ...(type === 'video' && { duration: seconds }),
    order,
    isActive: true,
    status: 'ready',
  };
}

function nextVersion(item: PlaylistItem, now: number): PlaylistItem {
  const url = new URL(item.url);
  const { name, version } = addressed(url);
  url.searchParams.set('versao', String(version + 1));
  const facts = factsOf(name, version + 1);
  const md5 = createHash('md5')
    .update(mediaFile(name, version + 1) ?? '')
    .digest('hex');
  const optimization = { versionTs: now, optimizedSize: facts.size, md5 };
  return { ...item, ...facts, url: url.href, optimized: true, metadata: { optimization } };
}

function factsOf(file: string, version: number) {
  const bytes = mediaFile(file, version) ?? Buffer.alloc(0);
  return { size: bytes.length, deliverySha256: createHash('sha256').update(bytes).digest('hex') };
}
