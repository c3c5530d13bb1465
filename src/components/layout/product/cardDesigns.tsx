/** The designs among which an owner chooses for the cards of products. */
import type { ComponentType } from 'react';
import { StyleSheet, View } from 'react-native';

import { GradientView } from '../../../platform/views';
import { effectiveDiscountPercent, type ProductVariant } from '../../../services/layout/editorLayoutEngine';
import {
  type CardProps,
  PA_CornerTag,
  PA_Description,
  PA_DiscountBadge,
  PA_Frame,
  PA_Image,
  PA_ImageZone,
  PA_Name,
  PA_OfferTag,
  PA_PriceAfter,
  PA_PriceBefore,
  PA_Unit,
  Row,
} from './cardParts';

/**
 * The whole of `card` is spread into the parts, and a prop written after the spread wins over it.
 * The other designs set their own sizes and colours that way, so the order of the props matters.
 */
export const V_Classic = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#1a1a1a">
    <PA_ImageZone {...card} />
    <PA_Name {...card} />
    <PA_Description {...card} />
    <Row scale={card.scale}>
      <PA_PriceAfter {...card} />
      <PA_Unit {...card} />
    </Row>
    <PA_PriceBefore {...card} />
  </PA_Frame>
);

/**
 * The price stands on a panel in the accent colour, so its text is set to white and the unit to
 * white at 80 % (`cc` is 204 of 255) instead of being left to the parts' own colours.
 */
export const V_BoldPrice = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#0f0f0f">
    <PA_Name {...card} size={28} />
    <PA_ImageZone {...card} />
    <View
      style={[
        styles.centred,
        {
          backgroundColor: card.accent,
          borderRadius: 12 * card.scale,
          paddingVertical: 10 * card.scale,
          paddingHorizontal: 16 * card.scale,
        },
      ]}
    >
      <PA_PriceAfter {...card} size={52} color="#fff" keepsLine />
      <PA_Unit {...card} color="#ffffffcc" />
    </View>
  </PA_Frame>
);

/**
 * The badge is placed absolutely and takes no room from the picture. It comes before the picture,
 * which would be painted over it without the `zIndex` of `floating`.
 */
export const V_TagDiscount = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#1a1a1a">
    <View style={[styles.floating, { top: 16 * card.scale, right: 16 * card.scale }]}>
      <PA_DiscountBadge {...card} percent={effectiveDiscountPercent(card.product)} />
    </View>
    <PA_ImageZone {...card} />
    <PA_Name {...card} />
    <Row scale={card.scale} gap={10}>
      <PA_PriceBefore {...card} />
      <PA_PriceAfter {...card} />
    </Row>
  </PA_Frame>
);

/**
 * The picture takes 45 % of the width, and the texts what the gap leaves: of 400 at scale 1 that
 * is 180 for the picture, 14 for the gap and 206 for the texts.
 */
export const V_SplitLeft = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#161616">
    <View style={[styles.columns, { gap: 14 * card.scale }]}>
      <View style={styles.pictureColumn}>
        <PA_Image {...card} />
      </View>
      <View style={[styles.middle, { gap: 8 * card.scale }]}>
        <PA_Name {...card} size={28} />
        <PA_Description {...card} />
        <PA_PriceBefore {...card} />
        <PA_PriceAfter {...card} size={40} />
        <PA_Unit {...card} />
      </View>
    </View>
  </PA_Frame>
);

/**
 * On the white fill, name and unit are given dark colours; the price is left as the part draws it.
 */
export const V_Minimal = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#ffffff">
    <PA_ImageZone {...card} />
    <PA_Name {...card} color="#111" />
    <Row scale={card.scale}>
      <PA_PriceAfter {...card} />
      <PA_Unit {...card} color="#666" />
    </Row>
  </PA_Frame>
);

/**
 * The accent colour also draws the border here, unlike in the other designs with a border, whose
 * colours are fixed.
 */
export const V_PromoStrike = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#1a1a1a" border={card.accent}>
    <PA_OfferTag {...card} />
    <PA_ImageZone {...card} />
    <PA_Name {...card} />
    <Row scale={card.scale} gap={10}>
      <PA_PriceBefore {...card} />
      <PA_PriceAfter {...card} />
    </Row>
  </PA_Frame>
);

/**
 * Does without `PA_Frame`, since the picture reaches the edges; the outer view does the rounding
 * and clipping itself. The order of the layers counts: picture, gradient, texts, each painted over
 * the one before. The first two are absolute, so `flex-end` moves just the texts to the bottom,
 * where the gradient has gone from clear at 40 % to nearly black (`ee` is 238 of 255).
 */
export const V_Spotlight = (card: CardProps) => (
  <View style={[styles.spotlight, { borderRadius: 18 * card.scale }]}>
    <View style={StyleSheet.absoluteFill}>
      <PA_Image {...card} fit="cover" />
    </View>
    <GradientView
      gradient="linear-gradient(to bottom, #00000000 40%, #000000ee 100%)"
      style={StyleSheet.absoluteFill}
    />
    <View style={{ gap: 8 * card.scale, padding: 20 * card.scale }}>
      <PA_Name {...card} />
      <PA_Description {...card} />
      <PA_PriceAfter {...card} />
    </View>
  </View>
);

/**
 * The badge's wrapper has an automatic left margin, which takes up the free width and pushes it to
 * the right edge.
 */
export const V_DarkCard = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#0c0c0c" border="#2a2a2a">
    <PA_ImageZone {...card} />
    <PA_Name {...card} />
    <PA_Description {...card} />
    <Row scale={card.scale}>
      <PA_PriceAfter {...card} />
      <PA_Unit {...card} />
      <View style={styles.atEnd}>
        <PA_DiscountBadge {...card} percent={effectiveDiscountPercent(card.product)} />
      </View>
    </Row>
  </PA_Frame>
);

export const V_LightCard = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#f5f5f5" border="#e0e0e0">
    <PA_ImageZone {...card} />
    <PA_Name {...card} color="#111" />
    <PA_Description {...card} color="#555" />
    <Row scale={card.scale}>
      <PA_PriceBefore {...card} />
      <PA_PriceAfter {...card} />
      <PA_Unit {...card} color="#666" />
    </Row>
  </PA_Frame>
);

/**
 * The one design without a picture. `TurningCard` knows it by its id and changes products at once,
 * as no picture will report that it has been seen. Adding a picture here calls for a change there
 * too, or the card would switch before the picture is ready.
 */
export const V_PriceFocus = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#1a1a1a">
    <PA_Name {...card} size={30} />
    <View style={[styles.middle, { gap: 4 * card.scale }]}>
      <PA_PriceBefore {...card} />
      <PA_PriceAfter {...card} size={72} keepsLine />
      <PA_Unit {...card} />
      <PA_DiscountBadge {...card} percent={effectiveDiscountPercent(card.product)} />
    </View>
  </PA_Frame>
);

/**
 * The line under the picture has the border's colour at 60 % opacity, and its height is scaled
 * like any other length.
 */
export const V_Elegant = (card: CardProps) => (
  <PA_Frame scale={card.scale} fill="#14110e" border="#bfa15a">
    <PA_ImageZone {...card} />
    <View style={[styles.rule, { height: 2 * card.scale }]} />
    <PA_Name {...card} color="#f3e9d2" />
    <PA_Description {...card} color="#cbb98f" />
    <Row scale={card.scale}>
      <PA_PriceAfter {...card} />
      <PA_Unit {...card} color="#cbb98f" />
    </Row>
  </PA_Frame>
);

export const V_BadgeCorner = (card: CardProps) => {
  // A discount of 25 gives the tag `-25%`; without a discount the tag says `NOVO`, so the corner
  // is never left empty.
  const percent = effectiveDiscountPercent(card.product);
  return (
    <PA_Frame scale={card.scale} fill="#1a1a1a">
      <PA_CornerTag {...card} label={percent > 0 ? `-${percent}%` : 'NOVO'} />
      <PA_ImageZone {...card} />
      <PA_Name {...card} />
      <Row scale={card.scale}>
        <PA_PriceAfter {...card} />
        <PA_Unit {...card} />
      </Row>
    </PA_Frame>
  );
};

/**
 * Typed by `ProductVariant`, so a variant without a design doesn't compile. It reads the designs
 * while the module loads and has to stay below them. A new design without a picture would hold
 * each change of product for the full `PATIENCE_MS`, unless `TurningCard` is told of it as it is
 * of `price-focus`.
 */
export const CARD_DESIGNS: Readonly<Record<ProductVariant, ComponentType<CardProps>>> = {
  classic: V_Classic,
  'bold-price': V_BoldPrice,
  'tag-discount': V_TagDiscount,
  'split-left': V_SplitLeft,
  minimal: V_Minimal,
  'promo-strike': V_PromoStrike,
  spotlight: V_Spotlight,
  'dark-card': V_DarkCard,
  'light-card': V_LightCard,
  'price-focus': V_PriceFocus,
  elegant: V_Elegant,
  'badge-corner': V_BadgeCorner,
};

/**
 * Made once, so it holds nothing that depends on the scale; such lengths are multiplied by
 * `card.scale` where they are drawn.
 */
const styles = StyleSheet.create({
  centred: { alignItems: 'center' },
  floating: { position: 'absolute', zIndex: 1 },
  columns: { flex: 1, flexDirection: 'row' },
  pictureColumn: { width: '45%' },
  middle: { flex: 1, justifyContent: 'center' },
  spotlight: { flex: 1, overflow: 'hidden', justifyContent: 'flex-end' },
  atEnd: { marginLeft: 'auto' },
  rule: { backgroundColor: '#bfa15a', opacity: 0.6 },
});
