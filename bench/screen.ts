/*
 * Measures what can be seen on the screen: how soon a restarted television shows its first
 * picture, and how late and with what gap one item follows another. A television is paired,
 * downloads its playlist and loses its network; then it is restarted with a recording, whose
 * scenes give the times. The same files are also shown by plain pages, handed to restartRecorded
 * as html, for comparison. The start samples take turns on one television, while the changes are
 * recorded on two at once.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { fileOf, shortPlaylist } from '../e2e/playlists';
import { Television } from '../e2e/Television';
import { mediaFile } from '../simulator/service/media/files';
import type { Playlist } from '../simulator/service/media/playlists';
import { sleep } from '../src/lib/sleep';
import { bundle } from './bundle';
import { median, type Figure } from './Figure';

const SAMPLES = 10;
/** Enough for a first picture. */
const START_MS = 2500;
/**
 * An item of an hour can't give way to another one while the start samples are taken.
 */
const LASTING_S = 3600;
/** What is on the screen is remembered for the next start within two seconds. */
const REMEMBERED_MS = 3000;
const IMAGE_MS = 2000;
/**
 * Nothing here sets the length of a film, so this has to match the files: a difference would show
 * up in full as lateness. IMAGE_MS, in contrast, also goes into the playlist and into the bare
 * page's timer.
 */
const FILM_MS = 8000;

const isFilm = (file: string) => file.endsWith('.mp4');
const kindOf = (file: string) => (isFilm(file) ? 'film' : 'picture');
const lengthOf = (file: string) => (isFilm(file) ? FILM_MS : IMAGE_MS);
const filesOf = (playlist: Playlist) => playlist.map(({ url }) => fileOf(url));

export async function figures(): Promise<Figure[]> {
  // The awaits run one after the other, so the first television has stopped before the next two
  // start.
  return [...(await startFigures()), ...(await changeFigures())];
}

async function startFigures(): Promise<Figure[]> {
  const tv = await Television.start();
  try {
    const playlist = shortPlaylist(LASTING_S, [1]);
    const { startedAt } = await tv.restartRecorded();
    const code = await tv.pairingCode();
    const codeMs = Date.now() - startedAt;
    await playOffline(tv, code, playlist);
    await tv.plays();
    await sleep(REMEMBERED_MS);

    const [source = ''] = sourcesOf(tv, filesOf(playlist));
    // Without html, restartRecorded starts the player itself, hence undefined for its own turn.
    const pages = { own: undefined, bare: barePage([source]), toolkit: await toolkitPage(source) };
    const taken = { own: [] as number[], bare: [] as number[], toolkit: [] as number[] };
    // In turns: what else the machine does concerns them all.
    for (let i = 0; i < SAMPLES; i += 1) {
      for (const page of ['own', 'bare', 'toolkit'] as const) {
        taken[page].push(await toFirstPicture(tv, filesOf(playlist), pages[page]));
      }
    }
    // The order of the names has to follow that of the lists, since the medians come back by
    // position alone.
    const [own, bare, toolkit] = [taken.own, taken.bare, taken.toolkit].map(median) as [
      number,
      number,
      number,
    ];
    return [
      { name: 'start to the code on the screen', value: codeMs, unit: 'ms' },
      {
        name: 'start to the first picture of a cached playlist, offline',
        value: own,
        unit: 'ms',
        bare: { what: 'a bare page with the same file', value: bare },
      },
      {
        name: 'by how much later than a page of the same toolkit',
        value: own - toolkit,
        unit: 'ms',
        bare: { what: 'that page', value: toolkit },
      },
    ];
  } finally {
    await tv.stop();
  }
}

async function toFirstPicture(tv: Television, files: string[], html?: string): Promise<number> {
  // A television takes starts that end as soon as these for a fault, and leaves the opening picture out.
  await rm(path.join(tv.folder, 'storage', '@quenvaris%3Ashort_lives'), { force: true });
  const { recording, startedAt } = await tv.restartRecorded(html);
  await sleep(START_MS);
  // Scenes without a file, such as the black before the picture, are passed over. If none of the
  // files shows within START_MS, the sample becomes Infinity and counts as a very late one instead
  // of being left out.
  const first = (await recording.stop(files)).find(({ file }) => file !== null);
  return (first?.from ?? Infinity) - startedAt;
}

/** Of the kinds of change from one item to the next. */
async function changeFigures(): Promise<Figure[]> {
  const playlist = shortPlaylist(IMAGE_MS / 1000);
  const files = filesOf(playlist);
  const televisions = await Promise.all([Television.start(), Television.start()]);
  try {
    for (const tv of televisions) await playOffline(tv, await tv.pairingCode(), playlist);
    const [tv, other] = televisions;
    // Side by side: what else the machine does concerns both.
    const [own, bare] = await Promise.all([
      changes(tv, files),
      changes(other, files, barePage(sourcesOf(other, files))),
    ]);
    // The kinds are those that the player showed. One that the bare page never had gets NaN, and
    // since NaN > 0 is false, no ratio is printed for it.
    return [...own].flatMap(([kind, { late, empty }]): Figure[] => {
      const beside = bare.get(kind) ?? { late: Number.NaN, empty: Number.NaN };
      const what = 'a bare page';
      return [
        { name: `late, from ${kind}`, value: late, unit: 'ms', bare: { what, value: beside.late } },
        {
          name: `without a picture, from ${kind}`,
          value: empty,
          unit: 'ms',
          bare: { what, value: beside.empty },
        },
      ];
    });
  } finally {
    await Promise.all(televisions.map((tv) => tv.stop()));
  }
}

interface Change {
  /** How much later than due the next item was there. */
  late: number;
  /** For how long there was neither the one nor the other. */
  empty: number;
}

/** The medians for each kind. */
async function changes(tv: Television, files: string[], html?: string): Promise<Map<string, Change>> {
  const { recording } = await tv.restartRecorded(html);
  // One pass through the playlist: a picture and a film make 2 + 8 = 10 s, and the wait is then
  // 105 s. The half turn on top leaves room for the last changes when things run late.
  const turnMs = files.reduce((sum, file) => sum + lengthOf(file), 0);
  await sleep((SAMPLES + 0.5) * turnMs);
  // With the scenes without a file gone, the pictures before and after a black gap become
  // neighbours, and the gap can be read from their times.
  const shown = (await recording.stop(files)).flatMap(({ file, from, to }) =>
    file === null ? [] : [{ file, from, to }],
  );
  const found = new Map<string, Change[]>();
  // After slice(1) the index lags by one, so shown[i] is the scene before the one in hand.
  shown.slice(1).forEach(({ file, from }, i) => {
    const before = shown[i];
    // The same file twice in a row is one picture that was interrupted, not a change of item.
    if (!before || before.file === file) return;
    const kind = `${kindOf(before.file)} to ${kindOf(file)}`;
    // A picture shown from 1000 to 3050, followed by a film from 3100, gives late = 3100 - 1000 -
    // 2000 = 100 and empty = 3100 - 3050 = 50.
    const change = { late: from - before.from - lengthOf(before.file), empty: from - before.to };
    found.set(kind, [...(found.get(kind) ?? []), change]);
  });
  const medianOf = (all: Change[], what: keyof Change) => median(all.map((change) => change[what]));
  return new Map(
    [...found].map(([kind, all]) => [kind, { late: medianOf(all, 'late'), empty: medianOf(all, 'empty') }]),
  );
}

async function playOffline({ service }: Television, code: string, playlist: Playlist): Promise<void> {
  const screen = service.pair(code);
  if (!screen) throw new Error('No screen shows this code.');
  screen.playlist = playlist;
  // The network may go only after as many downloads have been reported as there are items;
  // sourcesOf throws for a file that isn't on the disk.
  while (service.reports.of('media_download_completed').count < playlist.length) await sleep(100);
  // Refusing comes before dropping, so that a player that tries to connect again finds nobody.
  service.conditions.reachability = 'refuse';
  service.drop();
}

/** Where a page finds them on the television's disk. */
function sourcesOf(tv: Television, files: readonly string[]): string[] {
  const folder = path.join(tv.folder, 'documents', 'media_cache');
  // The names on the disk needn't be those of the playlist, so a file is found by comparing its
  // bytes with the simulator's.
  const held = readdirSync(folder).map((name) => ({ name, bytes: readFileSync(path.join(folder, name)) }));
  return files.map((file) => {
    const name = held.find(({ bytes }) => mediaFile(file, 0)?.equals(bytes))?.name;
    if (!name) throw new Error(`${file} hasn't been downloaded.`);
    // A name may hold characters such as % or #, which mean something else in an address.
    return `documents/media_cache/${encodeURIComponent(name)}`;
  });
}

/** What a good engineer would write by hand for these files alone: the next one loads while this one shows. */
function barePage(sources: readonly string[]): string {
  const items = sources.map((source) => ({ source: `files/${source}`, isFilm: isFilm(source) }));
  // In the page, only a video has play, which decides whether the next item follows at the film's
  // end or after IMAGE_MS. The old element is removed only once the new one plays or is decoded,
  // so that no empty page lies between them.
  return `<style>
  html { background: black }
  img, video { position: fixed; inset: 0; width: 100%; height: 100%; object-fit: contain }
</style>
<body><script>
  const items = ${JSON.stringify(items)};
  let index = 0;
  let shown = null;
  let next = prepare();
  function prepare() {
    const { source, isFilm } = items[index++ % items.length];
    const element = document.createElement(isFilm ? 'video' : 'img');
    element.muted = true;
    element.preload = 'auto';
    element.src = source;
    // Under the one that shows.
    document.body.prepend(element);
    return element;
  }
  async function show() {
    const element = next;
    await (element.play?.() ?? element.decode());
    shown?.remove();
    shown = element;
    if (element.play) element.onended = show;
    else setTimeout(show, ${IMAGE_MS});
    next = items.length > 1 ? prepare() : element;
  }
  show();
</script>`;
}

/** The least that shows the picture with what the player is drawn with. */
async function toolkitPage(source: string): Promise<string> {
  const folder = await mkdtemp(path.join(tmpdir(), 'toolkit-'));
  try {
    const script = await bundle('bench/onePicture.tsx', path.join(folder, 'page.js'), { platform: 'web' });
    // A closing script tag within the bundle's text would end the element early. With the
    // backslash it means the same to JavaScript but nothing to the HTML parser.
    return `<style>html, body, #root { height: 100%; margin: 0; background: black } #root { display: flex }</style>
<div id="root"></div>
<script>globalThis.shownPicture = ${JSON.stringify(`file:///${source}`)}</script>
<script>${script.toString().replaceAll('</script', '<\\/script')}</script>`;
  } finally {
    // The script is in memory by now, so the folder can go, and it goes too when bundling fails.
    await rm(folder, { recursive: true });
  }
}
