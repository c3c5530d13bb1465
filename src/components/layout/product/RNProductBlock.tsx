import { memo, useContext, useEffect, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { usePlaylistRotationRN } from '../../../hooks/layout/usePlaylistRotationRN';
import {
  pickUniqueProduct,
  PRODUCT_VARIANTS,
  type ProductBlock,
  type ProductItem,
  resolveExhibitedProducts,
  resolvePromoAnimation,
  shouldAutoPlay,
  textScaleFactor,
} from '../../../services/layout/editorLayoutEngine';
import {
  useCanvasCoordinator,
  useCoordinatorVersionRN,
  usePublishActiveProductRN,
} from '../canvas/CanvasCoordinatorProvider';
import { PromoAnimation } from '../canvas/PromoAnimation';
import { CARD_DESIGNS } from './cardDesigns';
import { CardLook } from './cardParts';

/** Less than the shortest turn: a picture that can't be had doesn't stop the cards. */
const PATIENCE_MS = 800;

/** One product at a time, on a card. */
export function RNProductBlock({ block, scale }: { block: ProductBlock; scale: number }) {
  const { promoAnimation } = block.props;
  const isPromoAnimated = resolvePromoAnimation(promoAnimation, useContext(PromoAnimation));
  const product = useShownProduct(block);
  return (
    <PromoAnimation value={isPromoAnimated}>
      {product && <TurningCard product={product} props={block.props} scale={scale} />}
    </PromoAnimation>
  );
}

function useShownProduct({ id, props }: ProductBlock): ProductItem | null {
  const { products, categoryFilter, syncWithPriceTable, intervalMs } = props;
  const coordinator = useCanvasCoordinator();
  useCoordinatorVersionRN(coordinator);
  const syncCategory = syncWithPriceTable ? coordinator?.getSyncCategory() : null;
  const exhibited = useMemo(
    () => resolveExhibitedProducts(products, { categoryFilter, syncCategory, hideMissingImage: true }),
    [products, categoryFilter, syncCategory],
  );
  const tick = usePlaylistRotationRN(exhibited.length, intervalMs, shouldAutoPlay(exhibited.length));
  const picked = pickUniqueProduct(exhibited, tick, coordinator?.getBlockOrdinal(id) ?? 0);
  const product = picked?.product ?? null;
  usePublishActiveProductRN(coordinator, id, product?.name.value ?? null);
  return product;
}

interface TurningCardProps {
  product: ProductItem;
  props: ProductBlock['props'];
  scale: number;
}

/** The card before stays until the new one has its picture: no empty frame between two products. */
function TurningCard({ product, props, scale }: TurningCardProps) {
  const [seen, setSeen] = useState(product);
  const isSeen = keyOf(seen) === keyOf(product) || designOf(props) === 'price-focus';
  // Kept as it is now: its old price would come back when it makes room for the next product.
  if (isSeen && seen !== product) setSeen(product);

  useEffect(() => {
    if (isSeen) return undefined;
    const timer = setTimeout(() => setSeen(product), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [isSeen, product]);

  return (isSeen ? [product] : [seen, product]).map((each) => (
    <View key={keyOf(each)} style={[StyleSheet.absoluteFill, each === product && !isSeen && styles.waiting]}>
      <Card product={each} props={props} scale={scale} onSeen={setSeen} />
    </View>
  ));
}

/** Drawn once for each product: neither its turn nor that of the next one changes anything on it. */
const Card = memo(function Card({
  product,
  props,
  scale,
  onSeen,
}: TurningCardProps & { onSeen: (product: ProductItem) => void }) {
  const { accentColor, textScale, backgroundColor, nameColor, descriptionColor } = props;
  const Design = CARD_DESIGNS[designOf(props)];
  return (
    <CardLook
      value={{
        textFactor: textScaleFactor(textScale),
        background: backgroundColor,
        name: nameColor,
        description: descriptionColor,
        onPictureSeen: () => onSeen(product),
      }}
    >
      <Design product={product} accent={accentColor} scale={scale} />
    </CardLook>
  );
});

const designOf = ({ variant }: ProductBlock['props']) =>
  PRODUCT_VARIANTS.find(({ id }) => id === variant)?.id ?? 'classic';

/** Ids can be missing or come twice. */
const keyOf = ({ id, imageUrl }: ProductItem): string => `${id} ${imageUrl.value}`;

const styles = StyleSheet.create({ waiting: { opacity: 0 } });
