/*
 * Draws the loading screen from a single state object: the name above, either the failure or the
 * progress in the middle, and the logic version at the foot. The error flag alone decides between
 * the two, so the progress vanishes while an error stands and returns once the flag is cleared.
 * Nothing here starts or repeats the loading; the screen only reflects what it is given.
 */
import { memo } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { COLORS } from '../constants/colorPalettes';
import type { LoadingState } from '../hooks/app/useAppLoading';
import { type Fit, useFittedStyles } from '../hooks/useFittedStyles';
import { device } from '../platform';
import { FittedText } from './FittedText';

/** What is seen for the moment in which the player finds its playlist. */
export const SplashLoadingScreen = memo(function SplashLoadingScreen({
  loadingState,
}: {
  /**
   * Under memo the state is compared by reference, so a change needs a new object: one altered in
   * place would not be drawn.
   */
  loadingState: LoadingState;
}) {
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.screen}>
      <View style={styles.block}>
        <FittedText style={styles.title}>Quenvaris</FittedText>
        <FittedText style={styles.text}>Smart TV Experience</FittedText>
      </View>
      <View style={styles.block}>
        {loadingState.hasError ? (
          <Failure message={loadingState.errorMessage} />
        ) : (
          <Progress loadingState={loadingState} />
        )}
      </View>
      <View style={styles.footer}>
        <FittedText style={styles.small}>Powered by Quenvaris</FittedText>
        <FittedText style={styles.small}>{`v${device.build.logicVersion ?? '1.0.0'}`}</FittedText>
      </View>
    </View>
  );
});

/**
 * The default steps in for undefined only, so an empty message stays empty. The property itself is
 * required, which keeps a caller from forgetting to pass the message on.
 */
function Failure({ message = 'Ocorreu um erro inesperado' }: { message: string | undefined }) {
  const styles = useFittedStyles(createStyles);
  return (
    <>
      <FittedText style={styles.failure}>⚠️</FittedText>
      <FittedText style={styles.failure}>Erro no Carregamento</FittedText>
      <FittedText style={styles.text}>{message}</FittedText>
      <FittedText style={styles.small}>Tentando novamente...</FittedText>
    </>
  );
}

/**
 * The percentage goes unrounded into both the width and the text: 40 fills two fifths of the bar
 * and reads 40%. The bar clips what runs over its edge, so the width can't spill out of it, while
 * the text shows the number as it came.
 */
function Progress({ loadingState }: { loadingState: LoadingState }) {
  const styles = useFittedStyles(createStyles);
  const { loadingMessage, progress, cachedMedias } = loadingState;
  // Decides whether the last line appears and how it reads: 0 leaves it out, 1 gives '1 mídia em
  // cache' and 2 gives '2 mídias em cache'.
  const { length: count } = cachedMedias;
  return (
    <>
      <View style={styles.bar}>
        <View style={[styles.done, { width: `${progress}%` }]} />
      </View>
      <FittedText style={styles.small}>{`${progress}%`}</FittedText>
      <ActivityIndicator size="large" color={COLORS.PRIMARY} />
      <FittedText style={styles.text}>{loadingMessage}</FittedText>
      {count > 0 ? (
        <FittedText
          style={styles.small}
        >{`${count} ${count === 1 ? 'mídia' : 'mídias'} em cache`}</FittedText>
      ) : null}
    </>
  );
}

/**
 * FittedText switches off the system's text scaling, so the sizes of text given here through fit
 * are final. Line heights go through it as well, to keep step with their fonts.
 */
function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'space-around',
      backgroundColor: COLORS.BACKGROUND,
    },
    block: { alignItems: 'center', gap: fit(28) },
    footer: { alignItems: 'center' },
    title: { color: COLORS.TEXT, fontSize: fit(112), lineHeight: fit(140), fontWeight: 'bold' },
    failure: { color: COLORS.ERROR, fontSize: fit(56), lineHeight: fit(72), fontWeight: 'bold' },
    text: {
      maxWidth: fit(960),
      color: COLORS.SECONDARY_TEXT,
      fontSize: fit(40),
      lineHeight: fit(52),
      textAlign: 'center',
    },
    small: { color: COLORS.SECONDARY_TEXT, fontSize: fit(30), lineHeight: fit(40) },
    bar: {
      width: fit(640),
      height: fit(8),
      borderRadius: fit(4),
      overflow: 'hidden',
      backgroundColor: COLORS.SURFACE,
    },
    done: { height: '100%', backgroundColor: COLORS.PRIMARY },
  });
}
