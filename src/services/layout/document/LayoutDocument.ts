/** The page that an owner has designed for a screen: one variant for each way in which a screen can hang. */
import * as v from 'valibot';

import { isRecord } from '../../../lib/records';
import { layoutBlocksSchema, type LayoutBlock } from './LayoutBlock';
import { flagOr, maybe, numberOr, oneOfOr, recordOf, textOr } from './reading';

/** In design pixels. */
export const CANVAS_BASE = {
  landscape: { width: 1920, height: 1080 },
  portrait: { width: 1080, height: 1920 },
} as const;

export type CanvasOrientation = keyof typeof CANVAS_BASE;

export interface LayoutCanvas {
  orientation: CanvasOrientation;
  backgroundColor: string;
  backgroundImage?: string | undefined;
  /** Whether the tags of offers pulse. */
  promoAnimation: boolean;
  baseWidth: number;
  baseHeight: number;
}

export interface LayoutSchema {
  version: number;
  canvas: LayoutCanvas;
  blocks: readonly LayoutBlock[];
}

export interface LayoutDocument {
  docVersion: 2;
  variants: Record<CanvasOrientation, LayoutSchema>;
}

/** Says nothing of what lies inside: see `readLayoutSchema`. */
export const isLayoutDocument = (value: unknown): value is LayoutDocument =>
  isRecord(value) && value['docVersion'] === 2 && isRecord(value['variants']);

/** A document of the time when there was only one variant. Says nothing of what lies inside. */
export const isLayoutSchema = (value: unknown): value is LayoutSchema =>
  isRecord(value) && 'canvas' in value && Array.isArray(value['blocks']);

/** Takes whatever the server sends. Blocks come as they are, so that nothing is lost when the document is stored. */
export function normalizeLayoutDocument(value: unknown): LayoutDocument {
  const empty = emptyLayoutDocument();
  if (isLayoutDocument(value)) {
    const { landscape, portrait } = value.variants;
    return {
      docVersion: 2,
      variants: {
        landscape: landscape ?? empty.variants.landscape,
        portrait: portrait ?? empty.variants.portrait,
      },
    };
  }
  if (!isLayoutSchema(value)) return empty;
  const orientation = value.canvas?.orientation === 'portrait' ? 'portrait' : 'landscape';
  return { docVersion: 2, variants: { ...empty.variants, [orientation]: value } };
}

export function defaultCanvasSchema(orientation: CanvasOrientation = 'landscape'): LayoutCanvas {
  const { width, height } = CANVAS_BASE[orientation];
  return {
    orientation,
    backgroundColor: '#000000',
    promoAnimation: true,
    baseWidth: width,
    baseHeight: height,
  };
}

export function emptyLayout(orientation: CanvasOrientation = 'landscape'): LayoutSchema {
  return { version: 1, canvas: defaultCanvasSchema(orientation), blocks: [] };
}

export function emptyLayoutDocument(): LayoutDocument {
  return {
    docVersion: 2,
    variants: { landscape: emptyLayout('landscape'), portrait: emptyLayout('portrait') },
  };
}

/** A page that was designed for one orientation only is shown on screens of both. */
export function schemaForOrientation(
  { variants }: LayoutDocument,
  orientation: CanvasOrientation,
): LayoutSchema {
  const wanted = variants[orientation] ?? emptyLayout(orientation);
  const other = variants[orientation === 'landscape' ? 'portrait' : 'landscape'];
  return !hasBlocks(wanted) && hasBlocks(other) ? other : wanted;
}

const hasBlocks = (schema: unknown): boolean =>
  isRecord(schema) && Array.isArray(schema['blocks']) && schema['blocks'].length > 0;

/**
 * The modes tell how far the picture is turned: "portrait" is a screen as it comes, which lies, and "landscape" one
 * that is turned by a quarter and stands.
 */
export const canvasOrientationFromMode = (mode?: string | null): CanvasOrientation =>
  mode === 'landscape' || mode === 'landscape_inverted' ? 'portrait' : 'landscape';

const layoutSchema = recordOf({
  version: numberOr(1),
  canvas: recordOf({
    orientation: oneOfOr(['landscape', 'portrait'], 'landscape'),
    backgroundColor: textOr('#000000'),
    backgroundImage: maybe(v.string()),
    promoAnimation: flagOr(true),
    // Then the size is that of the orientation: see `canvasDimensions`.
    baseWidth: numberOr(0),
    baseHeight: numberOr(0),
  }),
  blocks: layoutBlocksSchema,
});

/** What can be drawn of a variant: defaults for what is missing or no value, and no block of an unknown type. */
export function readLayoutSchema(schema: unknown): LayoutSchema {
  const read = v.parse(layoutSchema, schema);
  return { ...read, blocks: withOwnIds(read.blocks) };
}

/** A block without an id, or with that of another one, is known by its place. */
function withOwnIds(blocks: readonly LayoutBlock[]): LayoutBlock[] {
  const taken = new Set(['']);
  return blocks.map((block, place) => {
    const id = taken.has(block.id) ? `${block.id}#${place}` : block.id;
    taken.add(id);
    return { ...block, id };
  });
}

/** In the order in which they are drawn. The same one can come twice. */
export function extractImageUrls(schema: LayoutSchema): string[] {
  const { canvas, blocks } = readLayoutSchema(schema);
  return [canvas.backgroundImage ?? '', ...blocks.flatMap(imageUrlsOf)].filter((url) => url !== '');
}

function imageUrlsOf(block: LayoutBlock): string[] {
  switch (block.type) {
    case 'image':
      return [block.props.src];
    case 'image_playlist':
      return block.props.mediaUrls;
    case 'product':
      return block.props.products.map(({ imageUrl }) => imageUrl.value);
    case 'text':
    case 'price_table':
      return [];
  }
}
