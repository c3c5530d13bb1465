/** Lays out what a test has drawn, with the television's own engine and the widths of its letters. */
import type { LayoutChangeEvent } from 'react-native';
import Yoga, {
  Align,
  Direction,
  Edge,
  Errata,
  FlexDirection,
  Gutter,
  Justify,
  MeasureMode,
  type Node,
  Overflow,
  PositionType,
  Wrap,
} from 'yoga-layout';

import { type FlatStyle, flatten } from './flatten';
import { type Lines, lineHeightOf, widthOf, wrap } from './lettering';
import { type NativeView, nativeViewOf, screen } from './reactNative';

/**
 * A box starts with zeros and gets its numbers in place(), once Yoga has laid out the whole tree.
 * From then on x and y count from the corner of the screen, not of the parent, and all four
 * numbers include the transforms, in layout units.
 */
export interface Box extends Rectangle {
  element: Element;
  view: NativeView;
  style: FlatStyle;
  /** Of a text. */
  text?: string;
  wrapped?: Lines;
  /** What its lines need, and don't get. */
  missingHeight?: number;
  children: Box[];
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

const SCREEN: NativeView = { kind: 'view' };

/** Everything below an element, which stands for the screen. */
export function layOut(root: Element): Box {
  // Errata.All keeps Yoga's older, less standard behaviours. The scale factor makes Yoga round
  // places and sizes to whole pixels: at a scale of 2 they fall on halves of a unit.
  const config = Yoga.Config.create();
  config.setErrata(Errata.All);
  config.setPointScaleFactor(screen.scale);

  function build(element: Element, view: NativeView, style: FlatStyle): [Node, Box] {
    const node = Yoga.Node.create(config);
    applyStyle(node, style);
    const box: Box = { element, view, style, x: 0, y: 0, width: 0, height: 0, children: [] };
    // A text is a leaf: Yoga takes no children for a node that measures itself. Elements within it
    // aren't visited, and their letters count through textContent, in the style of the outermost
    // text.
    if (view.kind === 'text') {
      box.text = element.textContent;
      // Yoga leaves the width meaningless when it sets no limit, so such a text is measured with
      // endless room and breaks only at its own line ends.
      node.setMeasureFunc((width, mode) => measure(box, mode === MeasureMode.Undefined ? Infinity : width));
      return [node, box];
    }
    for (const child of element.children) {
      const childView = nativeViewOf(child);
      // An element is known only once its layout effect has registered it, so the tree must be
      // mounted before it is laid out.
      if (!childView) throw new Error(`Not of a television: ${child.outerHTML.slice(0, 100)}`);
      const [childNode, childBox] = build(child, childView, flatten(childView.style));
      // Node and box get their children in the same order, since place() pairs them by index.
      node.insertChild(childNode, node.getChildCount());
      box.children.push(childBox);
    }
    return [node, box];
  }

  const [node, box] = build(root, SCREEN, { width: screen.width, height: screen.height });
  node.calculateLayout(screen.width, screen.height, Direction.LTR);
  // The boxes must have their numbers before the nodes are freed, as place() still reads layout,
  // padding and border from them.
  place(node, box, { x: 0, y: 0, scale: 1 });
  node.freeRecursive();
  config.free();
  return box;
}

/** As a television does it after each layout: a size, and a place within the parent. */
export function tellLayout(box: Box, parent?: Box): void {
  const { width, height } = box;
  // Boxes hold places on the screen, so the parent's is taken off again: a child at x 140 in a
  // parent at 100 is told 40. The root has no parent and keeps its own.
  const layout = { x: box.x - (parent?.x ?? 0), y: box.y - (parent?.y ?? 0), width, height };
  box.view.onLayout?.({ nativeEvent: { layout } } as LayoutChangeEvent);
  for (const child of box.children) tellLayout(child, box);
}

function measure({ style, view, text = '' }: Box, room: number) {
  // Without numberOfLines the slice keeps all lines.
  const lines = wrap(text, style, room).lines.slice(0, view.numberOfLines);
  // Rounds up to whole pixels, so that the box is never narrower than its letters: at a scale of
  // 2, 10.2 becomes 21 / 2 = 10.5.
  const toPixels = (length: number) => Math.ceil(length * screen.scale) / screen.scale;
  return {
    width: Math.min(room, toPixels(Math.max(...lines.map((line) => widthOf(line, style))))),
    height: toPixels(lines.length * lineHeightOf(style)),
  };
}

/** Where it is on the screen, with what its transform and those around it make of that. */
function place(node: Node, box: Box, around: { x: number; y: number; scale: number }): void {
  const { left, top, width, height } = node.getComputedLayout();
  const { translateX = 0, translateY = 0, scale: ownScale = 1 } = transformOf(box.style);
  const scale = around.scale * ownScale;
  box.width = width * scale;
  box.height = height * scale;
  // Scaling happens around the middle. A width of 100 at a scale of 1.2 gives 100 * -0.2 / 2 =
  // -10, so the box starts 10 further left and, now 120 wide, ends 10 further right. Its own shift
  // and offset are multiplied only by the scale of what lies around it.
  box.x = around.x + (left + translateX + (width * (1 - ownScale)) / 2) * around.scale;
  box.y = around.y + (top + translateY + (height * (1 - ownScale)) / 2) * around.scale;
  if (box.text !== undefined) {
    const inset = (edge: Edge) => node.getComputedPadding(edge) + node.getComputedBorder(edge);
    // Lines break by the width before any scaling, less padding and border, because a transform
    // doesn't lay the text out anew.
    box.wrapped = wrap(box.text, box.style, width - inset(Edge.Left) - inset(Edge.Right));
    const { length: count } = box.wrapped.lines.slice(0, box.view.numberOfLines);
    // Above zero when lines are cut off: two lines of 46 in a height of 80 without insets miss 12.
    // Zero or less means that they fit.
    box.missingHeight = count * lineHeightOf(box.style) + inset(Edge.Top) + inset(Edge.Bottom) - height;
  }
  box.children.forEach((child, index) => place(node.getChild(index), child, { x: box.x, y: box.y, scale }));
}

/**
 * Merges the list into one object. Of two entries with the same name the last one counts; they
 * aren't added up.
 */
export const transformOf = ({ transform = [] }: FlatStyle) =>
  Object.assign({}, ...transform) as Partial<Record<'translateX' | 'translateY' | 'scale', number>>;

const ALIGN = {
  'flex-start': Align.FlexStart,
  'flex-end': Align.FlexEnd,
  center: Align.Center,
  stretch: Align.Stretch,
  baseline: Align.Baseline,
};
const JUSTIFY = {
  'flex-start': Justify.FlexStart,
  'flex-end': Justify.FlexEnd,
  center: Justify.Center,
  'space-between': Justify.SpaceBetween,
  'space-around': Justify.SpaceAround,
  'space-evenly': Justify.SpaceEvenly,
};
const OVERFLOW = { visible: Overflow.Visible, hidden: Overflow.Hidden, scroll: Overflow.Scroll };

/**
 * What a style leaves out stays at Yoga's default, such as a column for the direction.
 */
function applyStyle(node: Node, style: FlatStyle): void {
  if (style.flexDirection === 'row') node.setFlexDirection(FlexDirection.Row);
  if (style.flexWrap === 'wrap') node.setFlexWrap(Wrap.Wrap);
  if (style.position === 'absolute') node.setPositionType(PositionType.Absolute);
  if (style.alignItems) node.setAlignItems(ALIGN[style.alignItems]);
  if (style.alignSelf) node.setAlignSelf(ALIGN[style.alignSelf]);
  if (style.justifyContent) node.setJustifyContent(JUSTIFY[style.justifyContent]);
  if (style.overflow) node.setOverflow(OVERFLOW[style.overflow]);

  node.setFlex(style.flex);
  node.setFlexGrow(style.flexGrow);
  node.setFlexShrink(style.flexShrink);
  node.setFlexBasis(style.flexBasis);
  // The ratio may come as a text, which Number() turns into what Yoga takes.
  node.setAspectRatio(style.aspectRatio === undefined ? undefined : Number(style.aspectRatio));
  node.setGap(Gutter.All, style.gap);
  node.setGap(Gutter.Column, style.columnGap);
  node.setGap(Gutter.Row, style.rowGap);

  node.setWidth(style.width);
  node.setHeight(style.height);
  node.setMinWidth(style.minWidth);
  node.setMinHeight(style.minHeight);
  node.setMaxWidth(style.maxWidth);
  node.setMaxHeight(style.maxHeight);

  node.setPosition(Edge.Left, style.left);
  node.setPosition(Edge.Right, style.right);
  node.setPosition(Edge.Top, style.top);
  node.setPosition(Edge.Bottom, style.bottom);
  // The order of these calls doesn't matter, since Yoga prefers the narrower edge: margin 10,
  // marginHorizontal 4 and marginLeft 2 give 2 on the left, 4 on the right, and 10 above and
  // below.
  node.setMargin(Edge.All, style.margin);
  node.setMargin(Edge.Horizontal, style.marginHorizontal);
  node.setMargin(Edge.Vertical, style.marginVertical);
  node.setMargin(Edge.Left, style.marginLeft);
  node.setMargin(Edge.Right, style.marginRight);
  node.setMargin(Edge.Top, style.marginTop);
  node.setMargin(Edge.Bottom, style.marginBottom);
  node.setPadding(Edge.All, style.padding);
  node.setPadding(Edge.Horizontal, style.paddingHorizontal);
  node.setPadding(Edge.Vertical, style.paddingVertical);
  node.setPadding(Edge.Top, style.paddingTop);
  node.setPadding(Edge.Bottom, style.paddingBottom);
  node.setBorder(Edge.All, style.borderWidth);
  node.setBorder(Edge.Bottom, style.borderBottomWidth);
}
