import type { Ref } from 'react';
import { StyleSheet, View } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { FocusableButton } from '../../components/FocusableButton';
import { COLORS, PLAYER_COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { type FocusNeighbours, ImageView } from '../../platform/views';
import type { MediaSourceItem } from '../../stores/localPlaylistStore';

const FADE_IN_MS = 200;

interface MediaCardProps {
  item: MediaSourceItem;
  isFirst: boolean;
  /** Whether it takes the focus now; the default is that of the first card. */
  takesFocus?: boolean | undefined;
  /** The next press removes it. */
  confirming: boolean;
  onPress: () => void;
  cardRef: Ref<View>;
  focusTargets: FocusNeighbours;
}

/** One picture or film of the library. */
export function MediaCard({
  item,
  isFirst,
  takesFocus = isFirst,
  confirming,
  onPress,
  cardRef,
  focusTargets,
}: MediaCardProps) {
  const styles = useFittedStyles(createStyles);
  const isVideo = item.type === 'video';
  const label = confirming
    ? `Confirmar remoção de ${isVideo ? 'vídeo' : 'imagem'}`
    : `${isVideo ? 'Vídeo' : 'Imagem'} enviada, selecione para remover`;
  return (
    <FocusableButton
      ref={cardRef}
      label={label}
      hasTVPreferredFocus={takesFocus}
      neighbours={focusTargets}
      onPress={onPress}
      style={[styles.card, confirming && styles.confirming]}
      focusedStyle={!confirming && styles.focused}
    >
      {isVideo ? (
        <View style={styles.film}>
          <FittedText style={styles.play}>▶</FittedText>
        </View>
      ) : (
        <ImageView source={item.uri} fit="cover" fadeInMs={FADE_IN_MS} style={StyleSheet.absoluteFill} />
      )}
      {confirming ? (
        <View style={styles.question}>
          <FittedText style={styles.text}>Remover?</FittedText>
        </View>
      ) : null}
    </FocusableButton>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    card: {
      width: '23%',
      aspectRatio: 1.6,
      margin: '1%',
      overflow: 'hidden',
      borderWidth: fit(6),
      borderColor: 'transparent',
      backgroundColor: COLORS.SURFACE,
    },
    focused: { borderColor: PLAYER_COLORS.BRAND },
    confirming: { borderColor: COLORS.ERROR },
    film: {
      ...StyleSheet.absoluteFill,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: PLAYER_COLORS.BACKDROP,
    },
    play: { color: COLORS.TEXT, fontSize: fit(90), lineHeight: fit(110) },
    question: {
      ...StyleSheet.absoluteFill,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: 'rgba(200, 30, 20, 0.75)',
    },
    text: { color: COLORS.TEXT, fontSize: fit(46), lineHeight: fit(60), fontWeight: 'bold' },
  });
}
