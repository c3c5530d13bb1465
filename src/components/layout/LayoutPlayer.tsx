/*
 * Turns a layout document, or a single schema, into a scaled canvas of blocks. The area to fill
 * decides which way up is wanted, that picks the variant, and the variant's orientation with the
 * area gives one scale and the offsets that centre the rest. The root view reports its size back
 * through `measure`, so a new size runs the same path again. Blocks get the scale as a prop and
 * share a coordinator and the promo setting through context.
 */
import { memo, useMemo, useState } from 'react';
import { type LayoutChangeEvent, StyleSheet, useWindowDimensions, View } from 'react-native';

import {
  type CanvasOrientation,
  canvasOrientationFromMode,
  computeScale,
  emptyLayout,
  type LayoutDocument,
  type LayoutSchema,
  readLayoutSchema,
  schemaForOrientation,
  type Size,
} from '../../services/layout/editorLayoutEngine';
import { selectWantedOrientation, useOrientationStore } from '../../stores/orientationStore';
import { CanvasBackgroundImage } from './CanvasBackgroundImage';
import { CanvasCoordinatorProvider } from './canvas/CanvasCoordinatorProvider';
import { PromoAnimation } from './canvas/PromoAnimation';
import { PlayerBlock } from './PlayerBlock';

/**
 * A document wins over `schema`, even when it yields no variant: then the empty layout is drawn.
 */
interface LayoutPlayerProps {
  document?: LayoutDocument | null;
  /** Drawn when there is no document. */
  schema?: LayoutSchema;
}

/** Draws a designed page as large as it fits, with black bars around it. */
export const LayoutPlayer = memo(function LayoutPlayer({ document, schema }: LayoutPlayerProps) {
  const { area, measure } = useArea();
  const wanted: CanvasOrientation = area.height > area.width ? 'portrait' : 'landscape';
  // Depends on the wanted orientation and not on the area, so a resize that keeps the orientation
  // reads nothing anew. Blocks are sorted in a copy, as `sort` works in place; later ones are
  // painted over earlier ones, and equal `zIndex` keeps the page's order.
  const { canvas, orientation, blocks } = useMemo(() => {
    const variant = document ? schemaForOrientation(document, wanted) : schema;
    const page = readLayoutSchema(variant ?? emptyLayout(wanted));
    return {
      canvas: page.canvas,
      // A page made for one way up only is shown whole on a screen that hangs the other way.
      orientation: document ? orientationOf(document, variant) : page.canvas.orientation,
      blocks: [...page.blocks].sort((a, b) => a.zIndex - b.zIndex),
    };
  }, [document, schema, wanted]);
  const { scale, offsetX, offsetY, renderedWidth, renderedHeight } = computeScale(area.width, area.height, {
    orientation,
  });

  return (
    <View style={styles.root} onLayout={measure}>
      {scale > 0 && (
        <View
          style={[
            styles.canvas,
            {
              left: offsetX,
              top: offsetY,
              width: renderedWidth,
              height: renderedHeight,
              backgroundColor: canvas.backgroundColor,
            },
          ]}
        >
          {canvas.backgroundImage ? <CanvasBackgroundImage url={canvas.backgroundImage} /> : null}
          <PromoAnimation value={canvas.promoAnimation}>
            <CanvasCoordinatorProvider>
              {blocks.map((block) => (
                <PlayerBlock key={block.id} block={block} scale={scale} />
              ))}
            </CanvasCoordinatorProvider>
          </PromoAnimation>
        </View>
      )}
    </View>
  );
});

/**
 * Compares by reference: a copy of the portrait variant would count as landscape.
 */
const orientationOf = ({ variants }: LayoutDocument, variant?: LayoutSchema): CanvasOrientation =>
  variant === variants.portrait ? 'portrait' : 'landscape';

/** What the player may fill. Until its first measurement it takes the window, which isn't turned with the picture. */
function useArea() {
  const window = useWindowDimensions();
  const isAcross = canvasOrientationFromMode(useOrientationStore(selectWantedOrientation)) === 'portrait';
  const [measured, setMeasured] = useState<Size | null>(null);
  const measure = ({ nativeEvent }: LayoutChangeEvent) => {
    const { width, height } = nativeEvent.layout;
    if (width <= 0 || height <= 0) return;
    // Handing back the known object for an unchanged size spares a redraw.
    setMeasured((known) => (known?.width === width && known.height === height ? known : { width, height }));
  };
  // With the picture turned, a window of 1920 by 1080 counts as 1080 by 1920, so a portrait page
  // is wanted from the first draw.
  const ofWindow: Size = isAcross ? { width: window.height, height: window.width } : window;
  return { area: measured ?? ofWindow, measure };
}

const styles = StyleSheet.create({
  root: { flex: 1, backgroundColor: '#000', overflow: 'hidden' },
  canvas: { position: 'absolute', overflow: 'hidden' },
});
