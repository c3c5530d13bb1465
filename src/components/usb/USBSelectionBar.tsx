/*
 * Shows how many files are ticked and offers two buttons: one that ticks or clears everything, and
 * one that starts the playlist. It keeps no selection of its own; the counts come in as props and
 * the presses go out through callbacks. Its own state serves the focus: whether a start was
 * possible at mounting, and the node of the first button. Together with the start button's node
 * from the parent, that makes the explicit neighbours for the arrow keys.
 */
import { memo, type Ref, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { USB_MAX_MEDIAS } from '../../services/usb/usbServices';
import { FittedText } from '../FittedText';
import { AdminButton } from '../network/AdminButton';

interface USBSelectionBarProps {
  selectedCount: number;
  /**
   * Used only to rest "Selecionar Tudo" when there are no files; the number shown after the slash
   * is the limit, not this total.
   */
  totalCount: number;
  onSelectAll: () => void;
  onDeselectAll: () => void;
  onStartPlaylist: () => void;
  canStart: boolean;
  /**
   * The node that startRef delivered to the parent, handed back so that it can serve as a
   * neighbour. It is null in the first render and until the button has mounted.
   */
  startButton?: View | null;
  startRef?: Ref<View>;
}

/**
 * Any tick turns the first button into "Limpar": with 3 of 200 files ticked it clears, and
 * "Selecionar Tudo" returns at 0.
 */
export const USBSelectionBar = memo(function USBSelectionBar({
  selectedCount,
  totalCount,
  onSelectAll,
  onDeselectAll,
  onStartPlaylist,
  canStart,
  startButton,
  startRef,
}: USBSelectionBarProps) {
  const styles = useFittedStyles(createStyles);
  // Only for who comes back to a selection: whoever ticks the first file wants to tick the next.
  const [couldStart] = useState(canStart);
  // State, because the neighbours need the node, which exists only after mounting; setting it
  // renders the bar once more with the neighbour in place.
  const [ticksButton, setTicksButton] = useState<View | null>(null);
  // Files lie under the bar, further down in the grid: Android would go to them, and through all of them to the next button.
  const neighbours = { left: ticksButton, right: startButton };
  // Down points at the button itself, which keeps the focus in the bar. Both forms of the button
  // get these props and the same key, so React keeps one instance when the text changes and the
  // focus isn't lost with the press.
  const ticks = { ref: setTicksButton, neighbours: { ...neighbours, down: ticksButton } };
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
        <AdminButton key="all" {...ticks} text="Limpar" onPress={onDeselectAll} />
      ) : (
        <AdminButton
          key="all"
          {...ticks}
          text="Selecionar Tudo"
          isResting={totalCount === 0}
          onPress={onSelectAll}
        />
      )}
      <AdminButton
        ref={startRef}
        neighbours={{ ...neighbours, down: startButton }}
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

/**
 * The counts grow and so push the buttons to the right edge; on a narrow bar the items wrap into
 * another row.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    bar: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'flex-end',
      gap: fit(28),
      paddingVertical: fit(16),
      paddingHorizontal: fit(40),
      backgroundColor: ADMIN_COLORS.BG_DEEP,
    },
    counts: { flexGrow: 1, flexDirection: 'row', gap: fit(16) },
    text: { color: ADMIN_COLORS.TEXT, fontSize: fit(34), lineHeight: fit(46) },
    count: { color: ADMIN_COLORS.SUCCESS, fontWeight: 'bold' },
    limit: { color: ADMIN_COLORS.WARNING },
    resting: { opacity: 0.5 },
  });
}
