import { readFileSync } from 'node:fs';

export interface Sample {
  file: string;
  title: string;
  type: 'image' | 'video';
  seconds: number;
  /** The end of its address, where that isn't the file's name: some say nothing of what they lead to. */
  address?: string;
}

/** What a screen plays until it has media of its own, in this order. Files lie in `simulator/sample/`. */
export const SAMPLES: readonly Sample[] = [
  { file: 'paes-da-manha.jpg', title: 'Pães da manhã', type: 'image', seconds: 8 },
  { file: 'cafe-fresco.mp4', title: 'Café fresco', type: 'video', seconds: 8 },
  { file: 'frutas-da-semana.jpg', title: 'Frutas da semana', type: 'image', seconds: 8 },
  { file: 'fim-de-tarde.mp4', address: 'arquivo-4', title: 'Fim de tarde', type: 'video', seconds: 8 },
  { file: 'horario.jpg', title: 'Horário de funcionamento', type: 'image', seconds: 6 },
];

/** Pictures of single products, for designed pages. */
const PRODUCT_PICTURES: readonly string[] = [
  'banana.jpg',
  'laranja.jpg',
  'maca.jpg',
  'pao-frances.jpg',
  'uva.jpg',
];

const folder = new URL('../../sample/', import.meta.url);
const contents = new Map<string, Buffer>();

/** The bytes under a name; null where there is nothing. Version 0 is the first, and the next one looks different. */
export function mediaFile(name: string, version: number): Buffer | null {
  const number = /^numero-(\d{1,6})\.svg$/.exec(name)?.[1];
  if (number) return Buffer.from(picture(Number(number), version));
  if (PRODUCT_PICTURES.includes(name)) return readSample(name);
  const sample = SAMPLES.find(({ file }) => file === name);
  if (!sample) return null;
  const alike = SAMPLES.filter(({ type }) => type === sample.type);
  return readSample((alike[(alike.indexOf(sample) + version) % alike.length] ?? sample).file);
}

function readSample(file: string): Buffer {
  const known = contents.get(file);
  if (known) return known;
  const bytes = readFileSync(new URL(file, folder));
  contents.set(file, bytes);
  return bytes;
}

function picture(number: number, version: number): string {
  const hue = (number * 47 + version * 180) % 360;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="1920" height="1080">
<rect width="1920" height="1080" fill="hsl(${hue} 45% 35%)"/>
<text x="960" y="640" fill="#fff" font-family="sans-serif" font-size="320" text-anchor="middle">${number}</text>
</svg>`;
}
