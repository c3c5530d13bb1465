/** Colours as editors write them: "#" with six hexadecimal digits. */

export const PROMO_GLOW_OFFSET_Y = 4;
export const PROMO_GLOW_BLUR = 14;
export const PROMO_GLOW_ALPHA_HEX = '66';

/** A colour that isn't hexadecimal comes back as it is. */
export function hexWithOpacity(color: string, alpha: number): string {
  if (!color.startsWith('#')) return color;
  if (alpha <= 0) return 'transparent';
  if (alpha >= 1) return color;
  return (
    color +
    Math.round(alpha * 255)
      .toString(16)
      .padStart(2, '0')
  );
}

export interface Rgb {
  r: number;
  g: number;
  b: number;
}

export function parseHexColor(text: string): Rgb | null {
  const digits = text.trim().replace(/^#/, '');
  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  if (!/^[\da-f]{6}$/i.test(full)) return null;
  const channel = (from: number) => parseInt(full.slice(from, from + 2), 16);
  return { r: channel(0), g: channel(2), b: channel(4) };
}

/** As WCAG 2.0 defines it; 0 for what is no colour. */
export function relativeLuminance(color: string): number {
  const rgb = parseHexColor(color);
  if (!rgb) return 0;
  const linear = (channel: number) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * linear(rgb.r) + 0.7152 * linear(rgb.g) + 0.0722 * linear(rgb.b);
}

export const idealTextColor = (background: string): string =>
  relativeLuminance(background) > 0.5 ? '#111111' : '#ffffff';

/** The shadow of an offer's tag, as one text. */
export const promoGlow = (color: string, scale: number): string =>
  `0 ${PROMO_GLOW_OFFSET_Y * scale}px ${PROMO_GLOW_BLUR * scale}px ${color}${PROMO_GLOW_ALPHA_HEX}`;

/** The same shadow for a screen toolkit that takes its parts. */
export const promoGlowRN = (color: string, scale: number) => ({
  shadowColor: color,
  shadowOpacity: 0.5,
  shadowRadius: PROMO_GLOW_BLUR * scale,
  shadowOffset: { width: 0, height: PROMO_GLOW_OFFSET_Y * scale },
  elevation: Math.round(PROMO_GLOW_BLUR * scale),
});
