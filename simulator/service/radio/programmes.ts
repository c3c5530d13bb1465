/** What the radio of a screen can be given to play. */
import { createHash } from 'node:crypto';

import { melody } from './tones';

interface Sound {
  title: string;
  typeSlug: 'musica' | 'aviso' | 'promocao';
  notesHz: readonly number[];
  seconds: number;
  /**
   * Only spots have one: they return after so many minutes or so many songs. `describe` sends null
   * for the rest.
   */
  frequency?: { everyMinutes: number } | { everyNSongs: number };
}

/** By their ids. */
const SOUNDS: Readonly<Record<string, Sound>> = {
  'manha-1': { title: 'Bom dia', typeSlug: 'musica', notesHz: [262, 330, 392, 523], seconds: 20 },
  'manha-2': { title: 'Pão quente', typeSlug: 'musica', notesHz: [294, 370, 440, 370], seconds: 16 },
  'manha-3': { title: 'Café na mesa', typeSlug: 'musica', notesHz: [349, 440, 523, 698], seconds: 24 },
  'tarde-1': { title: 'Sol da tarde', typeSlug: 'musica', notesHz: [220, 262, 330, 262], seconds: 20 },
  'tarde-2': { title: 'Volta para casa', typeSlug: 'musica', notesHz: [196, 247, 294, 392], seconds: 18 },
  oferta: {
    title: 'Oferta do dia',
    typeSlug: 'promocao',
    notesHz: [880, 1175],
    seconds: 4,
    frequency: { everyNSongs: 2 },
  },
  horario: {
    title: 'Horário de funcionamento',
    typeSlug: 'aviso',
    notesHz: [1047, 784, 659],
    seconds: 3,
    frequency: { everyMinutes: 5 },
  },
};

/**
 * Added to each programme that has songs, after them.
 */
const SPOTS = ['oferta', 'horario'];

/**
 * `as const satisfies` keeps the keys as literal types, from which `RadioOrder` takes its
 * programme names, while still checking that each value is a list of ids.
 */
export const PROGRAMMES = {
  morning: ['manha-1', 'manha-2', 'manha-3', ...SPOTS],
  afternoon: ['tarde-1', 'tarde-2', ...SPOTS],
  empty: [],
} as const satisfies Readonly<Record<string, readonly string[]>>;

export interface RadioOrder {
  programme: keyof typeof PROGRAMMES;
  isOn: boolean;
  /** 0 to 1. */
  volume: number;
}

/**
 * The data of a `radio_config_update`. The time makes it newer than the one before. Whoever switches the radio off needs
 * no songs.
 */
export function radioUpdate({ programme, isOn, volume }: RadioOrder, now: number) {
  // `version` is the time in milliseconds, as text. Switched off, the update has no `audios` key
  // at all, as spreading false adds nothing; the `empty` programme, switched on, sends an empty
  // list instead.
  return {
    version: String(now),
    config: { enabled: isOn, radioVolume: volume, ducking: { enabled: true, intensity: 'medium' } },
    ...(isOn && { audios: PROGRAMMES[programme].map(describe) }),
  };
}

/**
 * Each melody is computed once, at its first use, and kept as long as the process runs.
 */
const files = new Map<string, Buffer>();

/** Null for an id that nothing has. */
export function radioFile(id: string): Buffer | null {
  // An id can come straight from an address. Without the `hasOwn` check, one such as `constructor`
  // would find what every object inherits.
  const sound = Object.hasOwn(SOUNDS, id) ? SOUNDS[id] : undefined;
  if (!sound) return null;
  const file = files.get(id) ?? melody(sound.notesHz, sound.seconds);
  files.set(id, file);
  return file;
}

/** The id itself when nobody has given it a title. */
export const titleOf = (id: string): string => SOUNDS[id]?.title ?? id;

export const isRadioAudio = (id: string): boolean => Object.hasOwn(SOUNDS, id);

function describe(id: string) {
  // The fallbacks satisfy the types, which see ids as plain strings; the ids in `PROGRAMMES` all
  // have a sound.
  const { title, typeSlug, seconds, frequency = null } = SOUNDS[id] ?? {};
  // The same buffer that `radioFile` hands out for download, so size and checksum fit the bytes
  // sent. `oferta` lasts 4 seconds: 44 + 2 × 8000 × 4 = 64,044 bytes and a `durationMs` of 4000.
  const file = radioFile(id) ?? Buffer.alloc(0);
  return {
    id,
    title,
    typeSlug,
    frequency,
    enabled: true,
    url: null,
    sizeBytes: file.length,
    checksum: createHash('sha256').update(file).digest('hex'),
    energyStart: [-14, -16, -18],
    energyEnd: [-18, -22, -26],
    loudnessLufs: -16,
    durationMs: 1000 * (seconds ?? 0),
  };
}
