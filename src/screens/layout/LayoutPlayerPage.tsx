import { StyleSheet, View } from 'react-native';

import { LayoutPlayer } from '../../components/layout/LayoutPlayer';
import { PriceTablePlaceholder } from '../../components/priceTable/PriceTablePlaceholder';
import { useEditorLayout } from '../../hooks/layout/useEditorLayout';
import type { FoundLayout } from '../../services/layout/LayoutSearch';

interface LayoutPlayerPageProps {
  /** Empty while it isn't known. */
  tvId: string;
}

/** The page that its owner has designed for this screen. */
export function LayoutPlayerPage({ tvId }: LayoutPlayerPageProps) {
  return <View style={styles.page}>{contentOf(useEditorLayout(tvId))}</View>;
}

function contentOf(layout: FoundLayout | undefined) {
  switch (layout) {
    case undefined:
      return null;
    case 'loading':
      return <PriceTablePlaceholder variant="loading" />;
    case 'failed':
      return <PriceTablePlaceholder variant="error" message="Erro ao carregar layout" />;
    case null:
      return <PriceTablePlaceholder variant="empty" message="Layout não configurado" />;
    default:
      return <LayoutPlayer document={layout} />;
  }
}

const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: '#000' } });
