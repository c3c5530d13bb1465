import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

/** Files come from a host of their own, as they do from the service. */
const MEDIA_ADDRESS = 'https://media.quenvaris.com/media/';

interface Sample {
  file: string;
  title: string;
  type: 'image' | 'video';
  seconds: number;
}

/** What a screen plays until it has media of its own, in this order. Files lie in `simulator/sample/`. */
const SAMPLES: readonly Sample[] = [
  { file: 'paes-da-manha.jpg', title: 'Pães da manhã', type: 'image', seconds: 8 },
  { file: 'cafe-fresco.mp4', title: 'Café fresco', type: 'video', seconds: 8 },
  { file: 'frutas-da-semana.jpg', title: 'Frutas da semana', type: 'image', seconds: 8 },
  { file: 'fim-de-tarde.mp4', title: 'Fim de tarde', type: 'video', seconds: 8 },
  { file: 'horario.jpg', title: 'Horário de funcionamento', type: 'image', seconds: 6 },
];

const folder = new URL('../sample/', import.meta.url);
const contents = new Map<string, Buffer>();

/** The bytes of a sample; null for every other name. */
export function sampleFile(name: string): Buffer | null {
  if (!SAMPLES.some((sample) => sample.file === name)) return null;
  const known = contents.get(name);
  if (known) return known;
  const bytes = readFileSync(new URL(name, folder));
  contents.set(name, bytes);
  return bytes;
}

let playlist: ReturnType<typeof describeSamples> | undefined;

export function samplePlaylist() {
  playlist ??= describeSamples();
  return playlist;
}

function describeSamples() {
  return SAMPLES.map(({ file, title, type, seconds }, order) => {
    const bytes = sampleFile(file) ?? Buffer.alloc(0);
    return {
      id: `amostra-${order + 1}`,
      title,
      name: title,
      type,
      url: MEDIA_ADDRESS + file,
      mimetype: type === 'video' ? 'video/mp4' : 'image/jpeg',
      size: bytes.length,
      deliverySha256: createHash('sha256').update(bytes).digest('hex'),
      displayDuration: seconds,
      ...(type === 'video' && { duration: seconds }),
      order,
      isActive: true,
      status: 'ready',
    };
  });
}

const MADE_AT = '2026-01-05T12:00:00.000Z';

export function samplePriceTable(tvId: string) {
  const items = (section: string, prices: Readonly<Record<string, number>>) =>
    Object.entries(prices).map(([name, price], order) => ({
      id: `item_${section}_${order + 1}`,
      name,
      price,
      unit: 'kg',
      isActive: true,
      order,
      createdAt: MADE_AT,
      updatedAt: MADE_AT,
    }));
  return {
    priceTableId: 'pt_amostra',
    tvId,
    sections: {
      bovine: items('bovine', { Picanha: 79.9, Alcatra: 52.9, Contrafilé: 56.5, Costela: 29.9 }),
      pork: items('pork', { Lombo: 27.9, Pernil: 19.9 }),
      poultry: items('poultry', { 'Peito de frango': 22.9, 'Coxa e sobrecoxa': 13.9 }),
    },
    createdAt: MADE_AT,
    updatedAt: MADE_AT,
  };
}

/** A page of the layout editor: a picture beside a line of text. */
export function sampleLayout() {
  const half = { y: 0, width: 960, height: 1080, rotation: 0 };
  const picture = { src: `${MEDIA_ADDRESS}paes-da-manha.jpg`, objectFit: 'cover' };
  const text = { content: 'Bem-vindo à nossa padaria', fontSize: 64, color: '#ffffff', textAlign: 'center' };
  return {
    docVersion: 2,
    variants: {
      landscape: {
        version: 1,
        canvas: { orientation: 'landscape', backgroundColor: '#101418', promoAnimation: true },
        blocks: [
          { ...half, id: 'image-1', type: 'image', x: 0, zIndex: 1, props: picture },
          { ...half, id: 'text-1', type: 'text', x: 960, zIndex: 2, props: text },
        ],
      },
    },
  };
}
