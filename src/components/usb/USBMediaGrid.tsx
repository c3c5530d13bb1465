/*
 * Lists the files of a stick in rows of five and lets the remote choose among them. The outer
 * component picks between loading, empty and filled, and owns the scroll view. Tiles remembers the
 * last focused index, from which follow the rows that are drawn, the scroll position and the
 * marked tile. A press goes from Cell to Tiles, which checks whether the choice is allowed and
 * passes the id to the parent; the selection itself lives there and comes back as props.
 */
import { memo, type Ref, useRef, useState } from 'react';
import { ActivityIndicator, type ScrollView, StyleSheet, View } from 'react-native';

import { ADMIN_COLORS } from '../../constants/colorPalettes';
import { useEventCallback } from '../../hooks/useEventCallback';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useGridFocusNavigation } from '../../hooks/useGridFocusNavigation';
import type { FocusNeighbours } from '../../platform/views';
import { getLogger } from '../../services/logging/getLogger';
import type { USBMediaFile } from '../../services/usb/usbServices';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { FocusList } from '../FocusList';
import { USB_MEDIA_ITEM_HEIGHT, USBMediaItem } from './USBMediaItem';

const log = getLogger('usb-media-grid');

const COLUMNS = 5;
/**
 * The 12 are the 6 units of padding above and below the tile in each cell. Change one together
 * with the other, or the rows no longer fit their content.
 */
const ROW_HEIGHT = USB_MEDIA_ITEM_HEIGHT + 12;
/** What stays to be seen of the row above the focused one. */
const ROW_ABOVE = 50;
/** Thousands of tiles would bring a television to a standstill: only those near the focus are drawn. */
const ROWS_BEFORE = 2;
/**
 * Counted from the focused row itself, with the end left out: row 10 draws rows 8 to 13, which is
 * two before it and three after it.
 */
const ROWS_AFTER = 4;

interface USBMediaGridProps extends TilesProps {
  isLoading: boolean;
  emptyMessage?: string;
}

interface TilesProps {
  medias: readonly USBMediaFile[];
  selectedIds: readonly string[];
  /**
   * Gives the number on a tile, its position here plus one. Whether a tile is selected at all is
   * read from selectedIds.
   */
  selectionOrder: readonly string[];
  canSelectMore: boolean;
  onToggleSelection: (id: string) => void;
  /** What lies to the right of the last column: below hundreds of files, nobody would get to it. */
  exit?: View | null;
}

/** All files of a stick, to choose from. */
export const USBMediaGrid = memo(function USBMediaGrid({
  isLoading,
  emptyMessage = 'Nenhuma mídia encontrada',
  ...tiles
}: USBMediaGridProps) {
  const styles = useFittedStyles(createStyles);
  const scroll = useRef<ScrollView>(null);
  // Files that are already there stay on screen during loading, below the spinner. The empty
  // message needs both: no files and no loading.
  const hasFiles = tiles.medias.length > 0;
  return (
    <FocusList ref={scroll} hasControls={hasFiles} showsVerticalScrollIndicator={false} style={styles.area}>
      {isLoading ? (
        <View style={styles.status}>
          <ActivityIndicator size="large" color={ADMIN_COLORS.ACCENT_LIGHT} />
          <FittedText style={styles.text}>Carregando mídias...</FittedText>
        </View>
      ) : null}
      {!isLoading && !hasFiles ? (
        <View style={styles.status}>
          <FittedText style={styles.sign}>📁</FittedText>
          <FittedText style={styles.text}>{emptyMessage}</FittedText>
          <FittedText style={styles.hint}>
            Certifique-se de que o USB contém arquivos de imagem ou vídeo
          </FittedText>
        </View>
      ) : null}
      {hasFiles ? (
        <Tiles {...tiles} onScroll={(y) => scroll.current?.scrollTo({ y, animated: true })} />
      ) : null}
    </FocusList>
  );
});

function Tiles({
  medias,
  selectedIds,
  selectionOrder,
  canSelectMore,
  onToggleSelection,
  exit,
  onScroll,
}: TilesProps & { onScroll: (y: number) => void }) {
  const { unit, styles } = useFittedStyles(createTileStyles);
  // -1 until a tile has had the focus. Tiles is unmounted when the list becomes empty, so the next
  // files start from -1 again.
  const [lastFocused, setLastFocused] = useState(-1);
  const navigation = useGridFocusNavigation(COLUMNS, medias.length);

  const rowCount = Math.ceil(medias.length / COLUMNS);
  // rowOf(-1) is -1, so without the lower bound nothing focused would count as a row above the
  // first.
  const focusedRow = Math.max(0, rowOf(lastFocused));
  const first = Math.max(0, focusedRow - ROWS_BEFORE);
  const end = Math.min(rowCount, focusedRow + ROWS_AFTER);

  const handleFocus = useEventCallback((index: number) => {
    setLastFocused(index);
    log.debug('Item focused', { index, total: medias.length });
    // Index 12 lies in row 2: 2 * 192 - 50 = 334 units from the top. For row 0 the result would be
    // -50 and is raised to 0.
    onScroll(Math.max(0, rowOf(index) * ROW_HEIGHT - ROW_ABOVE) * unit);
  });
  const handlePress = useEventCallback(({ id: mediaId, filename }: USBMediaFile, index: number) => {
    const isSelected = selectedIds.includes(mediaId);
    // At the limit only further files are barred. A selected one can still be pressed, or nobody
    // could make room for another.
    const isDisabled = !isSelected && !canSelectMore;
    log.info('Media item pressed', { mediaId, filename, index, isSelected, isDisabled });
    if (!isDisabled) onToggleSelection(mediaId);
  });

  const cell = (file: USBMediaFile, index: number) => {
    const isSelected = selectedIds.includes(file.id);
    const isLastFocused = index === lastFocused;
    return (
      <Cell
        key={index}
        ref={navigation.registerItem(index)}
        file={file}
        index={index}
        isSelected={isSelected}
        isDisabled={!isSelected && !canSelectMore}
        // Whoever comes back from the buttons finds the place again.
        isMarked={isLastFocused}
        place={selectionOrder.indexOf(file.id)}
        // Only when the list appears: it comes and goes with its row.
        hasTVPreferredFocus={index === 0 && lastFocused === -1}
        // By now they are there. The others need none, and aren't drawn again at each key.
        neighbours={isLastFocused ? withExit(navigation.getFocusTargets(index), exit) : undefined}
        onFocus={handleFocus}
        onPress={handlePress}
      />
    );
  };
  // The full height keeps the scroll range as if all rows were drawn, and the padding takes the
  // place of the rows left out above. With row 8 as the first, that is 8 * 192 units, so each row
  // stays where it was while others come and go.
  return (
    <View style={{ height: rowCount * ROW_HEIGHT * unit, paddingTop: first * ROW_HEIGHT * unit }}>
      {Array.from({ length: end - first }, (_, offset) => {
        // Row 8 starts at file 40 and takes 40 to 44. The last row may hold fewer, as slice stops
        // at the end of the list.
        const start = (first + offset) * COLUMNS;
        return (
          <View key={first + offset} style={styles.row}>
            {medias.slice(start, start + COLUMNS).map((file, column) => cell(file, start + column))}
          </View>
        );
      })}
    </View>
  );
}

interface CellProps {
  ref: Ref<View>;
  file: USBMediaFile;
  index: number;
  isSelected: boolean;
  isDisabled: boolean;
  isMarked: boolean;
  /** In the selection; -1 outside. */
  place: number;
  hasTVPreferredFocus: boolean;
  neighbours: FocusNeighbours | undefined;
  onFocus: (index: number) => void;
  onPress: (file: USBMediaFile, index: number) => void;
}

/**
 * Memoized with plain values and handlers that take file and index as arguments, so that a move of
 * the focus need not draw each tile again.
 */
const Cell = memo(function Cell({
  ref,
  file,
  index,
  isSelected,
  isDisabled,
  isMarked,
  place,
  hasTVPreferredFocus,
  neighbours,
  onFocus,
  onPress,
}: CellProps) {
  const { styles } = useFittedStyles(createTileStyles);
  return (
    <FocusableButton
      ref={ref}
      label={`Selecionar ${file.filename}`}
      hasTVPreferredFocus={hasTVPreferredFocus}
      {...(neighbours && { neighbours })}
      onFocus={() => onFocus(index)}
      onPress={() => onPress(file, index)}
      style={styles.cell}
      focusedStyle={styles.focusedCell}
    >
      <USBMediaItem
        media={file}
        isSelected={isSelected}
        isFocused={isMarked}
        selectionNumber={place === -1 ? undefined : place + 1}
        disabled={isDisabled}
      />
    </FocusableButton>
  );
});

/**
 * A neighbour within the grid goes first; the exit only fills in where there is none to the right.
 */
const withExit = (neighbours: FocusNeighbours, exit?: View | null): FocusNeighbours => ({
  ...neighbours,
  right: neighbours.right ?? exit,
});

const rowOf = (index: number) => Math.floor(index / COLUMNS);

function createStyles(fit: Fit) {
  return StyleSheet.create({
    area: { flex: 1, marginTop: fit(12), marginHorizontal: fit(28) },
    status: { alignItems: 'center', gap: fit(16), padding: fit(40) },
    sign: { fontSize: fit(90), lineHeight: fit(110) },
    text: { color: ADMIN_COLORS.TEXT, fontSize: fit(36), lineHeight: fit(48) },
    hint: { color: ADMIN_COLORS.GRAY_200, fontSize: fit(28), lineHeight: fit(38) },
  });
}

function createTileStyles(fit: Fit) {
  // Row heights, the padding above them and the scroll position are all multiples of this one
  // number. Fitting each length by itself could round differently, and the error would grow with
  // every row.
  const unit = fit(2);
  return {
    unit,
    styles: StyleSheet.create({
      row: { flexDirection: 'row', height: ROW_HEIGHT * unit },
      cell: {
        width: `${100 / COLUMNS}%`,
        padding: 6 * unit,
        backgroundColor: 'transparent',
      },
      // The tile shows it itself.
      focusedCell: { outlineWidth: 0, transform: [] },
    }),
  };
}
