import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { PLAYER_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useGridFocusNavigation } from '../../hooks/useGridFocusNavigation';
import { useInteractiveUi } from '../../hooks/useInteractiveUi';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import { getLogger } from '../../services/logging/getLogger';
import {
  type MediaSourceItem,
  selectLocalHydrated,
  selectLocalIsLoading,
  selectLocalItems,
  selectLocalRefresh,
  selectLocalRemove,
  useLocalPlaylistStore,
} from '../../stores/localPlaylistStore';
import { FocusButton } from './FocusButton';
import { MediaCard } from './MediaCard';

const log = getLogger('local-media-library');

const COLUMNS = 4;

interface LocalMediaLibraryProps {
  onClose: () => void;
  onPlay: () => void;
}

/** What phones have sent, to be looked through and removed: a first press marks a card, a second one removes it. */
export function LocalMediaLibrary({ onClose, onPlay }: LocalMediaLibraryProps) {
  const styles = useFittedStyles(createStyles);
  const items = useLocalPlaylistStore(selectLocalItems);
  const isLoading = useLocalPlaylistStore(selectLocalIsLoading);
  const isKnown = useLocalPlaylistStore(selectLocalHydrated);
  const refresh = useLocalPlaylistStore(selectLocalRefresh);
  const remove = useLocalPlaylistStore(selectLocalRemove);
  const grid = useGridFocusNavigation(COLUMNS, items.length);
  const [markedId, setMarkedId] = useState<string | null>(null);
  /** Null until a card was pressed: the first one has the focus at the beginning. */
  const [focusedId, setFocusedId] = useState<string | null>(null);

  useInteractiveUi('local-media-library');
  useRemoteKeys({
    keys: ['back'],
    onPress: () => {
      if (markedId === null) onClose();
      else setMarkedId(null);
      return true;
    },
  });
  useEffect(() => void refresh(), [refresh]);

  const press = async ({ id }: MediaSourceItem, index: number) => {
    setFocusedId(id);
    if (markedId !== id) {
      setMarkedId(id);
      return;
    }
    setMarkedId(null);
    const neighbor = items[index + 1] ?? items[index - 1];
    if (await remove(id)) setFocusedId(neighbor?.id ?? null);
    else log.warn('Falha ao remover mídia', { fileName: id });
  };

  if (!isKnown && isLoading) {
    return (
      <View style={styles.screen}>
        <ActivityIndicator size="large" color={PLAYER_COLORS.BRAND} />
      </View>
    );
  }
  if (items.length === 0) {
    return (
      <View style={styles.screen}>
        <FittedText role="heading" style={styles.title}>
          Nenhuma mídia ainda
        </FittedText>
        <FittedText style={styles.text}>Use “Enviar do celular” para adicionar fotos e vídeos.</FittedText>
        <FocusButton text="Voltar" hasInitialFocus onPress={onClose} />
      </View>
    );
  }
  return (
    <View style={styles.screen}>
      <FittedText role="heading" style={styles.title}>
        {`Minhas mídias (${items.length})`}
      </FittedText>
      <FittedText style={styles.text}>
        {markedId === null
          ? 'Selecione uma mídia para removê-la.'
          : 'Confirme para remover, ou volte para cancelar.'}
      </FittedText>
      <View style={[styles.grid, items.length < COLUMNS && styles.shortRow]}>
        {items.map((item, index) => (
          <MediaCard
            key={item.id}
            item={item}
            isFirst={index === 0}
            takesFocus={focusedId === null ? undefined : focusedId === item.id}
            confirming={markedId === item.id}
            onPress={() => void press(item, index)}
            cardRef={grid.registerItem(index)}
            focusTargets={grid.getFocusTargets(index)}
          />
        ))}
      </View>
      <View style={styles.buttons}>
        <FocusButton text="Reproduzir" label="Reproduzir playlist" onPress={onPlay} />
        <FocusButton text="Voltar" onPress={onClose} />
      </View>
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(14),
      backgroundColor: PLAYER_COLORS.BACKDROP,
    },
    title: { color: PLAYER_COLORS.TITLE, fontSize: fit(60), lineHeight: fit(72), fontWeight: 'bold' },
    text: { color: PLAYER_COLORS.SUBTITLE, fontSize: fit(38), lineHeight: fit(50) },
    // Stretched to its row, a card would lose its proportions, and its height with them.
    grid: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'flex-start',
      width: '90%',
      maxWidth: fit(1420),
    },
    shortRow: { justifyContent: 'center' },
    buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: fit(20) },
  });
}
