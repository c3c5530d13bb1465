import { readFileSync, readdirSync } from 'node:fs';
import path from 'node:path';

import { fileOf, shortPlaylist } from '../e2e/playlists';
import { Television } from '../e2e/Television';
import { mediaFile } from '../simulator/service/media/files';
import { sleep } from '../src/lib/sleep';
import { median, type Figure } from './Figure';

const RESTARTS = 3;
/** Enough for a first picture, and no film ends meanwhile. */
const START_MS = 3500;
const IMAGE_MS = 2000;
const FILM_MS = 8000;

const playlist = shortPlaylist(IMAGE_MS / 1000);
const files = playlist.map(({ url }) => fileOf(url));
const isFilm = (file: string) => file.endsWith('.mp4');
const lengthOf = (file: string) => (isFilm(file) ? FILM_MS : IMAGE_MS);

/** The least that can show the same files: one picture, one film, and a source that is swapped. */
function barePage(folder: string): string {
  const held = readdirSync(folder).map((name) => ({ name, bytes: readFileSync(path.join(folder, name)) }));
  const items = files.map((file) => {
    const name = held.find(({ bytes }) => mediaFile(file, 0)?.equals(bytes))?.name;
    if (!name) throw new Error(`${file} hasn't been downloaded.`);
    return {
      source: `files/documents/${path.basename(folder)}/${encodeURIComponent(name)}`,
      isFilm: isFilm(file),
    };
  });
  return `<style>body { margin: 0 } img, video { position: fixed; width: 100%; height: 100% }</style>
<video muted></video><img>
<script>
  const items = ${JSON.stringify(items)};
  const [film, picture] = document.querySelectorAll('video, img');
  let next = 0;
  function show() {
    const { source, isFilm } = items[next++ % items.length];
    picture.hidden = isFilm;
    (isFilm ? film : picture).src = source;
    if (isFilm) film.play();
    else setTimeout(show, ${IMAGE_MS});
  }
  film.onended = show;
  show();
</script>`;
}

/** For each kind of change, how much later than due the next picture was there. */
async function gaps(tv: Television, html?: string): Promise<Map<string, number>> {
  const { recording } = await tv.restartRecorded(html);
  await sleep(1.5 * files.reduce((sum, file) => sum + lengthOf(file), 0));
  const shown = (await recording.stop(files)).flatMap(({ file, from }) =>
    file === null ? [] : [{ file, from }],
  );
  const kind = (file: string) => (isFilm(file) ? 'film' : 'picture');
  const found = new Map<string, number>();
  shown.slice(1).forEach(({ file, from }, i) => {
    const before = shown[i];
    if (before && before.file !== file) {
      found.set(`${kind(before.file)} to ${kind(file)}`, from - before.from - lengthOf(before.file));
    }
  });
  return found;
}

/** How long there is no picture: from opening the page to the first one, and while the page loads anew. */
async function waits(tv: Television, html?: string): Promise<{ start: number; reload: number }> {
  const taken: { start: number; reload: number }[] = [];
  for (let i = 0; i < RESTARTS; i += 1) {
    const { recording, startedAt } = await tv.restartRecorded(html);
    await sleep(START_MS);
    const reloadedAt = Date.now();
    await tv.reload();
    await sleep(START_MS);
    const scenes = await recording.stop(files);
    const first = scenes.find(({ file }) => file !== null);
    const gap = scenes.find(({ file, to }) => file === null && to > reloadedAt);
    taken.push({
      start: (first?.from ?? Number.NaN) - startedAt,
      reload: gap ? gap.to - gap.from : 0,
    });
  }
  return {
    start: median(taken.map(({ start }) => start)),
    reload: median(taken.map(({ reload }) => reload)),
  };
}

export async function figures(): Promise<Figure[]> {
  const tv = await Television.start();
  try {
    const { startedAt } = await tv.restartRecorded();
    const screen = tv.service.pair(await tv.pairingCode());
    const codeAt = Date.now();
    if (!screen) throw new Error('No screen shows this code.');
    screen.playlist = playlist;
    while (tv.service.reports.of('media_download_completed').count < files.length) await sleep(100);

    tv.service.conditions.reachability = 'refuse';
    tv.service.drop();
    const bare = barePage(path.join(tv.folder, 'documents', 'media_cache'));
    const bareGaps = await gaps(tv, bare);
    const ownGaps = await gaps(tv);
    const bareWaits = await waits(tv, bare);
    const ownWaits = await waits(tv);
    return [
      { name: 'start to the code on the screen', value: codeAt - startedAt, unit: 'ms' },
      {
        name: 'start to the first picture of a cached playlist, offline',
        value: ownWaits.start,
        unit: 'ms',
        bare: { what: 'a bare page with the same file', value: bareWaits.start },
      },
      {
        name: 'no picture while the logic starts anew',
        value: ownWaits.reload,
        unit: 'ms',
        bare: { what: 'a bare page', value: bareWaits.reload },
      },
      ...[...ownGaps].map(([kind, value]): Figure => ({
        name: `late, from ${kind}`,
        value,
        unit: 'ms',
        bare: { what: 'a bare page', value: bareGaps.get(kind) ?? Number.NaN },
      })),
    ];
  } finally {
    await tv.stop();
  }
}
