/** Where Android breaks a text into lines. */
import { letterWidth, type Weight } from './robotoWidths';
import type { FlatStyle } from './flatten';

const fontSizeOf = ({ fontSize = 14 }: FlatStyle): number => fontSize;

/** A font without a line height of its own gets some room above and below its letters. */
export const lineHeightOf = (style: FlatStyle): number =>
  style.lineHeight ?? fontSizeOf(style) * (style.includeFontPadding === false ? 1.172 : 1.327);

export function widthOf(text: string, style: FlatStyle): number {
  const size = fontSizeOf(style);
  const weight = weightOf(style);
  return [...text].reduce(
    (width, letter) =>
      width +
      (style.fontFamily === 'monospace' ? 0.6 : letterWidth(letter, weight)) * size +
      (style.letterSpacing ?? 0),
    0,
  );
}

function weightOf({ fontWeight = 400 }: FlatStyle): Weight {
  if (fontWeight === 'bold') return 'bold';
  const number = Number(fontWeight);
  if (number >= 800) return 'black';
  return number >= 600 ? 'bold' : 'regular';
}

export interface Lines {
  lines: string[];
  /** One that is wider than its line, and is torn apart. */
  tornWord?: string;
}

/** After a blank, a slash, a dash, and a hyphen between letters. */
const BREAKS = /(?<=[ —]|\/(?=\p{L})|\p{L}-(?=\p{L}))/u;

export function wrap(text: string, style: FlatStyle, room: number): Lines {
  const lines: string[] = [];
  let tornWord: string | undefined;
  const fits = (line: string) => widthOf(line.trimEnd(), style) <= room + 0.01;
  for (const paragraph of text.split('\n')) {
    let line = '';
    const add = (part: string) => {
      if (line && !fits(line + part)) {
        lines.push(line.trimEnd());
        line = '';
      }
      line += part;
    };
    for (const word of paragraph.split(BREAKS)) {
      if (fits(word)) add(word);
      else {
        tornWord = word;
        [...word].forEach(add);
      }
    }
    lines.push(line.trimEnd());
  }
  return tornWord === undefined ? { lines } : { lines, tornWord };
}
