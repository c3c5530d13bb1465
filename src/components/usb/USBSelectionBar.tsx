import { memo, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { USB_MAX_MEDIAS } from '../../services/usb/usbServices';
import { FittedText } from '../FittedText';
import { AdminButton } from '../network/AdminButton';

interface USBSelectionBarProps {
  selectedCount: number;
  totalCount: number;
  onSelectAll: () => void;
  onDeselectAll: () => void;
  onStartPlaylist: () => void;
  canStart: boolean;
}

export const USBSelectionBar = memo(function USBSelectionBar({
  selectedCount,
  totalCount,
  onSelectAll,
  onDeselectAll,
  onStartPlaylist,
  canStart,
}: USBSelectionBarProps) {
  const styles = useFittedStyles(createStyles);
  // Only for who comes back to a selection: whoever ticks the first file wants to tick the next.
  const [couldStart] = useState(canStart);
  return (
    <View style={styles.bar}>
      <View style={styles.counts}>
        <FittedText style={styles.text}>
          <FittedText style={styles.count}>{selectedCount}</FittedText>
          {` / ${USB_MAX_MEDIAS}`}
        </FittedText>
        <FittedText style={styles.text}>selecionados</FittedText>
        {selectedCount >= USB_MAX_MEDIAS ? (
          <FittedText style={[styles.text, styles.limit]}>Limite atingido</FittedText>
        ) : null}
      </View>
      {selectedCount > 0 ? (
        <AdminButton key="all" text="Limpar" onPress={onDeselectAll} />
      ) : (
        <AdminButton key="all" text="Selecionar Tudo" isResting={totalCount === 0} onPress={onSelectAll} />
      )}
      <AdminButton
        text="▶ Iniciar Playlist"
        color={ADMIN_COLORS.SUCCESS}
        isResting={!canStart}
        hasTVPreferredFocus={couldStart}
        onPress={onStartPlaylist}
        style={!canStart && styles.resting}
      />
    </View>
  );
});

function createStyles(fit: Fit) {
  return StyleSheet.create({
    bar: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: fit(28),
      paddingVertical: fit(16),
      paddingHorizontal: fit(40),
      backgroundColor: ADMIN_COLORS.BG_DEEP,
    },
    counts: { flex: 1, flexDirection: 'row', gap: fit(16) },
    text: { color: ADMIN_COLORS.TEXT, fontSize: fit(34), lineHeight: fit(46) },
    count: { color: ADMIN_COLORS.SUCCESS, fontWeight: 'bold' },
    limit: { color: ADMIN_COLORS.WARNING },
    resting: { opacity: 0.5 },
  });
}
