/*
 * Draws a block's text, still or as a marquee, in a box that fills the frame. Both ways share one
 * look and one font size, which is fitted to the frame's height before either is drawn.
 */
import { StyleSheet, View } from 'react-native';

import {
  blockContentScale,
  fitText,
  hexWithOpacity,
  resolveMarqueeSpeed,
  TEXT_LINE_HEIGHT_RATIO,
  type TextBlock,
  textScaleFactor,
} from '../../../services/layout/editorLayoutEngine';
import { MarqueeText } from '../../MarqueeText';
import { DesignedText, designedFont } from '../DesignedText';

/** In layout units per second. */
const SLOWEST_MARQUEE = 10;

/** More can't be read on any screen, and a television would stand still for it. */
const LONGEST_TEXT = 10_000;

/**
 * Places the text as a whole within the box; `textAlign` places the lines within the text.
 */
const SIDES = { left: 'flex-start', center: 'center', right: 'flex-end' } as const;

export function RNTextBlock({ block, scale }: { block: TextBlock; scale: number }) {
  const { props } = block;
  const content = props.content.slice(0, LONGEST_TEXT);
  const padding = props.padding * scale;
  // Dividing by the content's own factor leads back to the frame's height: with a height of 200, a
  // canvas scale of 0.5 and a factor of 2, `scale` is 1 and the result 100, which is 200 * 0.5.
  const { fontSize } = fitText(
    props.fontSize * scale * textScaleFactor(props.textScale),
    // The frame's, which is drawn at the scale of the canvas.
    (block.height * scale) / blockContentScale(block, 1),
    padding,
  );
  const look = { color: props.color, fontWeight: props.fontWeight, textAlign: props.textAlign };
  // The lowest marquee speed is applied after scaling: 40 at scale 0.1 gives 4 and is raised to
  // 10.
  return (
    <View
      style={[
        styles.box,
        {
          padding,
          alignItems: SIDES[props.textAlign],
          borderRadius: props.borderRadius * scale,
          backgroundColor: hexWithOpacity(props.backgroundColor, props.backgroundOpacity),
        },
      ]}
    >
      {props.marquee ? (
        <MarqueeText
          text={content}
          speed={Math.max(SLOWEST_MARQUEE, resolveMarqueeSpeed(props.marqueeSpeed) * scale)}
          style={[designedFont(fontSize, TEXT_LINE_HEIGHT_RATIO).style, look]}
        />
      ) : (
        <DesignedText size={fontSize} lineHeight={TEXT_LINE_HEIGHT_RATIO} isWrapping style={look}>
          {content}
        </DesignedText>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { flex: 1, justifyContent: 'center' },
});
