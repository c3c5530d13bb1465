/** What the cards of products are built from. Lengths are those of the design; `scale` brings them to the screen. */
import { createContext, type PropsWithChildren, useContext } from 'react';
import { Animated, StyleSheet, type StyleProp, type TextStyle, View, type ViewStyle } from 'react-native';

import { usePulse } from '../../../hooks/usePulse';
import {
  formatPriceBRL,
  hexWithOpacity,
  type ProductItem,
  promoGlowRN,
} from '../../../services/layout/editorLayoutEngine';
import { CachedPicture } from '../CachedPicture';
import { PromoAnimation } from '../canvas/PromoAnimation';
import { DesignedText } from '../DesignedText';

export interface CardProps {
  product: ProductItem;
  accent: string;
  scale: number;
}

/** What a block says of its card, whatever the design. */
export interface CardLook {
  /**
   * Multiplies font sizes and no other length: a size of 34 at `scale` 0.5 and factor 1.2 comes to
   * 20.4, while paddings and radii follow `scale` alone.
   */
  textFactor: number;
  /** These take the place of the design's colours. */
  background?: string | undefined;
  /**
   * The colour of the name, not its text. The parts choose with `||`, so an empty string counts as
   * no colour and the design's own stays.
   */
  name?: string | undefined;
  description?: string | undefined;
  onPictureSeen?: () => void;
}

/**
 * Without a provider the parts keep the colours of the design and report no picture. A provider's
 * value replaces this object as a whole, so it has to bring its own `textFactor`.
 */
export const CardLook = createContext<CardLook>({ textFactor: 1 });

interface LetteringProps {
  /** Grows and shrinks with the block's text scale. */
  size: number;
  scale: number;
  color: string;
  lineHeight?: number;
  isWrapping?: boolean;
  numberOfLines?: number;
  style?: StyleProp<TextStyle>;
  children: string;
}

/**
 * Callers hand over sizes of the design; both factors are applied here, so none may be multiplied
 * in beforehand. `style` comes after the colour and can therefore override it.
 */
function Lettering({ size, scale, color, style, ...props }: LetteringProps) {
  const { textFactor } = useContext(CardLook);
  return <DesignedText size={size * scale * textFactor} style={[{ color }, style]} {...props} />;
}

interface FrameProps extends PropsWithChildren {
  scale: number;
  fill: string;
  border?: string;
}

/**
 * The block's background wins over `fill`. Without `border` neither width nor colour is set, so
 * the frame takes no room for one. What sticks out is clipped at the rounded corners.
 */
export function PA_Frame({ scale, fill, border, children }: FrameProps) {
  const { background } = useContext(CardLook);
  return (
    <View
      style={[
        styles.frame,
        {
          backgroundColor: background || fill,
          borderRadius: 18 * scale,
          padding: 20 * scale,
          gap: 12 * scale,
        },
        border !== undefined && { borderWidth: 2 * scale, borderColor: border },
      ]}
    >
      {children}
    </View>
  );
}

interface ImageProps extends Pick<CardProps, 'product' | 'scale'> {
  fit?: 'contain' | 'cover';
}

/**
 * The picture takes the full width and height of its parent, so the parent must have a height of
 * its own.
 */
export function PA_Image({ product, scale, fit = 'contain' }: ImageProps) {
  const { onPictureSeen } = useContext(CardLook);
  const { value, visible } = product.imageUrl;
  // A url of nothing but blanks counts as no picture. `onPictureSeen` is then handed to nobody, so
  // whoever waits for it must not count on a call from such a card.
  if (!visible || value.trim() === '') return null;
  return (
    <CachedPicture
      url={value}
      fit={fit}
      label={product.name.value}
      {...(onPictureSeen && { onSeen: onPictureSeen })}
      style={[styles.picture, { borderRadius: 12 * scale }]}
    />
  );
}

/** The height that the other parts leave free. */
export function PA_ImageZone({ product, scale }: CardProps) {
  // The zone stays when the picture is left out: its flex still takes up the free height, and the
  // other parts keep their places.
  return (
    <View style={[styles.imageZone, { minHeight: 80 * scale }]}>
      <PA_Image product={product} scale={scale} />
    </View>
  );
}

interface TextPartProps extends Pick<CardProps, 'product' | 'scale'> {
  size?: number;
  color?: string;
}

/**
 * A visible name without text shows a placeholder, whereas an empty description or unit is
 * dropped. The colour is the block's, else the one passed in, else white.
 */
export function PA_Name({ product, scale, size = 34, color = '#fff' }: TextPartProps) {
  const { name } = useContext(CardLook);
  const { value, visible } = product.name;
  if (!visible) return null;
  return (
    <Lettering
      size={size}
      scale={scale}
      color={name || color}
      lineHeight={1.1}
      isWrapping
      numberOfLines={2}
      style={styles.name}
    >
      {value || 'Nome do produto'}
    </Lettering>
  );
}

export function PA_Description({ product, scale, color = '#cfcfcf' }: TextPartProps) {
  const { description } = useContext(CardLook);
  const { value, visible } = product.description;
  // Only a truly empty text is dropped, so that it leaves no extra gap in the frame; one of blanks
  // still takes its line.
  if (!visible || value === '') return null;
  return (
    <Lettering size={16} scale={scale} color={description || color} lineHeight={1.3} isWrapping>
      {value}
    </Lettering>
  );
}

/**
 * Puts the slash before the value itself: "kg" is drawn as "/kg".
 */
export function PA_Unit({ product, scale, color = '#aaa' }: TextPartProps) {
  const { value, visible } = product.unit;
  if (!visible || value === '') return null;
  return (
    <Lettering size={16} scale={scale} color={color}>
      {`/${value}`}
    </Lettering>
  );
}

export function PA_PriceBefore({ product, scale }: TextPartProps) {
  const { value, visible } = product.priceBefore;
  if (!visible) return null;
  return (
    <Lettering size={20} scale={scale} color="#999" style={styles.struckThrough}>
      {formatPriceBRL(value)}
    </Lettering>
  );
}

interface PriceAfterProps extends CardProps {
  size?: number;
  color?: string;
  /** Leaves its line free when the price is hidden. */
  keepsLine?: boolean;
}

/**
 * With `keepsLine` a hidden price becomes an empty text of the same size, so that what stands
 * below doesn't move up. `accent` is the colour unless another is given.
 */
export function PA_PriceAfter({ product, accent, scale, size = 46, color, keepsLine }: PriceAfterProps) {
  const { value, visible } = product.priceAfter;
  if (!visible && !keepsLine) return null;
  return (
    <Lettering size={size} scale={scale} color={color ?? accent} style={styles.heaviest}>
      {visible ? formatPriceBRL(value) : ''}
    </Lettering>
  );
}

interface TagProps extends Pick<CardProps, 'accent' | 'scale'> {
  padding: readonly [vertical: number, horizontal: number];
  /**
   * `Tag` multiplies this by `scale` alone. A tag that should follow the block's text scale has to
   * multiply `textFactor` in first, as the discount badge does.
   */
  size: number;
  letterSpacing?: number;
  style?: ViewStyle;
  children: string;
}

/** White on the accent colour, with a glow; pulses unless canvas or block have it stand still. */
function Tag({ accent, scale, padding, size, letterSpacing = 0, style, children }: TagProps) {
  // The pulse is a transform, which leaves the layout alone: the tag grows by up to 8% without
  // pushing its neighbours.
  const pulse = usePulse({ min: 1, max: 1.08, duration: 700, enabled: useContext(PromoAnimation) });
  // The separate shadow values are joined into one `boxShadow` string, with the opacity worked
  // into the colour. The sideways offset is fixed at 0.
  const { shadowColor, shadowOpacity, shadowRadius, shadowOffset } = promoGlowRN(accent, scale);
  const [vertical, horizontal] = padding;
  return (
    <Animated.View
      style={[
        styles.tag,
        {
          backgroundColor: accent,
          paddingVertical: vertical * scale,
          paddingHorizontal: horizontal * scale,
          boxShadow: `0 ${shadowOffset.height}px ${shadowRadius}px ${hexWithOpacity(shadowColor, shadowOpacity)}`,
          transform: [{ scale: pulse }],
        },
        style,
      ]}
    >
      <DesignedText size={size * scale} style={[styles.tagText, { letterSpacing: letterSpacing * scale }]}>
        {children}
      </DesignedText>
    </Animated.View>
  );
}

export function PA_DiscountBadge({
  percent,
  accent,
  scale,
}: Pick<CardProps, 'accent' | 'scale'> & { percent: number }) {
  // Read before the early return, since hooks have to run in the same order on every render.
  const { textFactor } = useContext(CardLook);
  // No discount, or a negative one, gives no badge; 25 reads "-25%".
  if (percent <= 0) return null;
  return (
    <Tag
      accent={accent}
      scale={scale}
      padding={[7, 18]}
      size={30 * textFactor}
      letterSpacing={0.5}
      style={{ borderRadius: 999 * scale }}
    >
      {`-${percent}%`}
    </Tag>
  );
}

export function PA_OfferTag({ accent, scale }: CardProps) {
  return (
    <Tag
      accent={accent}
      scale={scale}
      padding={[6, 20]}
      size={26}
      letterSpacing={1}
      style={{ borderRadius: 6 * scale }}
    >
      OFERTA
    </Tag>
  );
}

/**
 * Lies over the top left corner and takes no room in the layout. Its styles are spread into one
 * object because `Tag` takes a single `ViewStyle`, not a list.
 */
export function PA_CornerTag({ accent, scale, label }: CardProps & { label: string }) {
  return (
    <Tag
      accent={accent}
      scale={scale}
      padding={[8, 22]}
      size={22}
      style={{ ...styles.corner, borderBottomRightRadius: 14 * scale }}
    >
      {label}
    </Tag>
  );
}

/** Its parts stand on one line of writing. */
export function Row({ scale, gap = 8, children }: PropsWithChildren<{ scale: number; gap?: number }>) {
  // Aligned by baseline, so that a small unit stands on the same line as a large price; what
  // doesn't fit wraps.
  return <View style={[styles.row, { gap: gap * scale }]}>{children}</View>;
}

/**
 * Holds what doesn't depend on `scale`; scaled lengths are worked out in each part.
 */
const styles = StyleSheet.create({
  frame: { flex: 1, overflow: 'hidden' },
  imageZone: { flex: 1 },
  picture: { width: '100%', height: '100%' },
  name: { fontWeight: '800' },
  struckThrough: { textDecorationLine: 'line-through' },
  heaviest: { fontWeight: '900' },
  tag: { alignSelf: 'flex-start' },
  tagText: { color: '#fff', fontWeight: '900' },
  corner: { position: 'absolute', left: 0, top: 0, zIndex: 1 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline' },
});
