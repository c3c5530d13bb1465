/** From the design's pixels to those of a screen, whatever its size. */
import { BLOCK_DESIGN_SIZE, type LayoutBlock } from '../document/LayoutBlock';
import { CANVAS_BASE, type LayoutCanvas } from '../document/LayoutDocument';

export interface Size {
  width: number;
  height: number;
}

export interface CanvasPlace {
  scale: number;
  offsetX: number;
  offsetY: number;
  renderedWidth: number;
  renderedHeight: number;
}

export const TEXT_SCALE_PRESETS = ['small', 'medium', 'large'] as const;

export type TextScale = (typeof TEXT_SCALE_PRESETS)[number];

export const TEXT_SCALE_FACTOR: Readonly<Record<TextScale, number>> = { small: 0.75, medium: 1, large: 1.4 };

export const DEFAULT_TEXT_SCALE: TextScale = 'large';

export const TEXT_LINE_HEIGHT_RATIO = 1.25;

/** Nobody can read less from the other side of a shop. */
const SMALLEST_FITTED_FONT = 8;
const SMALLEST_CONTENT = 0.1;

export function canvasDimensions({ orientation, baseWidth, baseHeight }: Partial<LayoutCanvas>): Size {
  const base = CANVAS_BASE[orientation === 'portrait' ? 'portrait' : 'landscape'];
  return {
    width: isLength(baseWidth) ? baseWidth : base.width,
    height: isLength(baseHeight) ? baseHeight : base.height,
  };
}

/** The largest size at which the whole canvas fits into an area, with equal bars on both sides. */
export function computeScale(
  areaWidth: number,
  areaHeight: number,
  canvas: Partial<LayoutCanvas>,
): CanvasPlace {
  const { width, height } = canvasDimensions(canvas);
  const scale = Math.min(areaWidth / width, areaHeight / height);
  const renderedWidth = width * scale;
  const renderedHeight = height * scale;
  return {
    scale,
    offsetX: (areaWidth - renderedWidth) / 2,
    offsetY: (areaHeight - renderedHeight) / 2,
    renderedWidth,
    renderedHeight,
  };
}

/** Fonts, paddings and borders grow and shrink with their block. */
export function blockContentScale(
  { type, width, height }: Pick<LayoutBlock, 'type' | 'width' | 'height'>,
  canvasScale: number,
): number {
  const designed: Size | undefined = BLOCK_DESIGN_SIZE[type];
  if (!designed) return canvasScale;
  return canvasScale * Math.max(SMALLEST_CONTENT, Math.min(width / designed.width, height / designed.height));
}

/** Shrinks a font of which not even one line fits into its box. */
export function fitText(
  fontSize: number,
  boxHeight: number,
  padding: number,
): { fontSize: number; lineHeight: number } {
  const available = Math.max(0, boxHeight - 2 * padding);
  const isFitting = available === 0 || fontSize * TEXT_LINE_HEIGHT_RATIO <= available;
  const fitted = isFitting ? fontSize : Math.max(SMALLEST_FITTED_FONT, available / TEXT_LINE_HEIGHT_RATIO);
  return { fontSize: fitted, lineHeight: fitted * TEXT_LINE_HEIGHT_RATIO };
}

export function textScaleFactor(preset?: string): number {
  return TEXT_SCALE_FACTOR[TEXT_SCALE_PRESETS.find((known) => known === preset) ?? DEFAULT_TEXT_SCALE];
}

const isLength = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0;
