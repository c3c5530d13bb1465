import { PixelRatio, type TextProps } from 'react-native';

import { FittedText } from '../FittedText';

/** Roboto's own, with which a browser draws where the design says nothing. */
export const FONT_LINE_HEIGHT = 1.17;

/** Lengths that come out a trifle above a whole pixel would be rounded up to the next one. */
const TRIFLE = 0.001;

interface DesignedTextProps extends TextProps {
  size: number;
  /** In times the size. */
  lineHeight?: number;
  /** It has a width to fill, and may take several lines. */
  isWrapping?: boolean;
}

/**
 * A font of the design as the television can draw it: in whole pixels of its own. It would round them up, and a line
 * that just fits would wrap.
 */
export function designedFont(size: number, lineHeight = FONT_LINE_HEIGHT) {
  const ratio = PixelRatio.get();
  const wanted = Math.max(1, size * ratio);
  const pixels = Math.floor(wanted + TRIFLE);
  return {
    style: {
      fontSize: (pixels - TRIFLE) / ratio,
      lineHeight: (Math.round(wanted * lineHeight) - TRIFLE) / ratio,
      includeFontPadding: false,
    },
    /** How much narrower the text has become. */
    share: Math.min(1, pixels / wanted),
  };
}

/** Text that looks as in the designer's browser. */
export function DesignedText({ size, lineHeight, isWrapping = false, style, ...props }: DesignedTextProps) {
  const font = designedFont(size, lineHeight);
  return (
    <FittedText
      // The others move words between lines to make these equally long.
      textBreakStrategy="simple"
      {...props}
      // In as much less room, lines end at the same words.
      style={[font.style, isWrapping && { maxWidth: `${font.share * 100}%` }, style]}
    />
  );
}
