/*
 * Times 10,000 log lines in three cases, written, throttled and below the minimum level, each
 * beside the JSON text of the same context. The minimum level is shared state in the log policy,
 * so the order counts: each case runs after the level it needs is set, and the usual level comes
 * back at the end.
 */
import { getLogger } from '../src/services/logging/getLogger';
import { getMinLogLevel, setMinLogLevel } from '../src/services/logging/logPolicy';
import { medianMs, type Figure } from './Figure';

const LINES = 10_000;

const context = {
  state: 'playing',
  index: 12,
  total: 40,
  title: 'Oferta da semana',
  url: 'https://cdn.example.com/medias/oferta.mp4',
  isDownloaded: true,
  duration: 15.2,
  position: 0,
  retries: null,
  size: { width: 1920, height: 1080 },
};

/** What a line costs beside the same text made without the logger; the console prints nothing here. */
export async function figures(): Promise<Figure[]> {
  const log = getLogger('media-player');
  // Wraps one line in a loop, so that a single timed run is 10,000 lines.
  const write = (line: (i: number) => void) => () => {
    for (let i = 0; i < LINES; i += 1) line(i);
  };
  // A sink that the engine can't leave out.
  let length = 0;
  const bare = await medianMs(
    write((i) => {
      length += `Mídia ${i} ${JSON.stringify(context)}`.length;
    }),
  );
  if (length === 0) throw new Error('Nothing was measured.');

  const beside = { what: 'JSON text of the same context', value: bare };
  const usualLevel = getMinLogLevel();
  setMinLogLevel('debug');
  // The number makes each text within a run different; the next case repeats one text.
  const written = await medianMs(write((i) => log.warn(`Mídia ${i}`, context)));
  const throttled = await medianMs(write(() => log.info('Mídia', context)));
  setMinLogLevel('warn');
  const dropped = await medianMs(write(() => log.info('Mídia', context)));
  setMinLogLevel(usualLevel);

  const name = (what: string) => `${LINES.toLocaleString('en')} log lines, ${what}`;
  return [
    { name: name('written'), value: written, unit: 'ms', bare: beside },
    { name: name('throttled'), value: throttled, unit: 'ms', bare: beside },
    { name: name('below the minimum level'), value: dropped, unit: 'ms', bare: beside },
  ];
}
