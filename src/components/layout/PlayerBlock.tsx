/*
 * Places one block on the canvas and hands its content to the component for its type. The frame is
 * measured at the canvas scale, while the content gets a scale of its own from
 * `blockContentScale`. Redraws are held back by comparing blocks by content instead of by
 * reference.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { blockContentScale, type LayoutBlock } from '../../services/layout/editorLayoutEngine';
import { RNImageBlock } from './blocks/RNImageBlock';
import { RNImagePlaylistBlock } from './blocks/RNImagePlaylistBlock';
import { RNTextBlock } from './blocks/RNTextBlock';
import { RNPriceTableBlock } from './priceTable/RNPriceTableBlock';
import { RNProductBlock } from './product/RNProductBlock';

interface PlayerBlockProps {
  block: LayoutBlock;
  /** Of the canvas. */
  scale: number;
}

/** A block at its place on the canvas. */
export const PlayerBlock = memo(function PlayerBlock({ block, scale }: PlayerBlockProps) {
  // Position and size are in layout units: at scale 0.5 an `x` of 200 lands at 100. Rotation is in
  // degrees and isn't scaled.
  const { x, y, width, height, rotation } = block;
  return (
    <View
      style={[
        styles.frame,
        { left: x * scale, top: y * scale, width: width * scale, height: height * scale },
        rotation !== 0 && { transform: [{ rotate: `${rotation}deg` }] },
      ]}
    >
      <BlockContentRenderer block={block} scale={blockContentScale(block, scale)} />
    </View>
  );
}, looksTheSame);

/** A new document brings new objects also for what nobody has changed. */
function looksTheSame(before: PlayerBlockProps, now: PlayerBlockProps): boolean {
  // The scale is compared first, which spares the serialising when it differs. Another order of
  // keys counts as a change and costs just a redraw.
  return before.scale === now.scale && JSON.stringify(before.block) === JSON.stringify(now.block);
}

export function BlockContentRenderer({ block, scale }: PlayerBlockProps) {
  switch (block.type) {
    case 'text':
      return <RNTextBlock block={block} scale={scale} />;
    case 'image':
      return <RNImageBlock block={block} scale={scale} />;
    case 'image_playlist':
      // Gets no scale, as its pictures simply fill the frame.
      return <RNImagePlaylistBlock block={block} />;
    case 'price_table':
      return <RNPriceTableBlock block={block} scale={scale} />;
    case 'product':
      return <RNProductBlock block={block} scale={scale} />;
  }
}

const styles = StyleSheet.create({
  frame: { position: 'absolute', overflow: 'hidden' },
});
