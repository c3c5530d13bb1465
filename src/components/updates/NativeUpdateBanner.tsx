/*
 * Shows a strip with the state of a native update, and takes it away once its news has had its
 * time. The store's status gives a phase, and phase and version together make a piece of news,
 * which is wanted until the countdown has put it on the list of those told. Whether it is wanted
 * drives the fade, while a second copy of the status supplies the texts, so the strip can fade out
 * after the store has moved on. The list lives in the component and starts empty with each
 * mounting.
 */
import { memo, useState } from 'react';
import { ActivityIndicator, Animated, StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useMountTransition } from '../../hooks/useMountTransition';
import { useNativeUpdateStore } from '../../services/nativeUpdateService';
import { FittedText } from '../FittedText';
import { derivePhase, PHASE_COPY, subtitleOf } from './nativeUpdatePhase';
import { UpdateProgressBar } from './UpdateProgressBar';
import { createStripStyle, TV_COLORS } from './updateHeaderTheme';
import { useIdleCountdown } from './useIdleCountdown';

/** Tells who stands before the screen that the application itself is being replaced, and what that asks of them. */
export const NativeUpdateBanner = memo(function NativeUpdateBanner() {
  const styles = useFittedStyles(createStyles);
  const status = useNativeUpdateStore();
  const phase = derivePhase(status);
  // For example 'downloading 12'. A new phase or version makes new news, while mere progress
  // leaves the key as it was.
  const news = phase === 'hidden' ? null : `${phase} ${status.targetVersionCode}`;
  // A package that fails is tried again for days: each piece of news has its minute once.
  const [told, setTold] = useState<readonly string[]>([]);
  const isWanted = news !== null && !told.includes(news);
  // With null there is nothing to count down. When time is up the key joins the list, which makes
  // isWanted false and starts the fade.
  useIdleCountdown(isWanted ? news : null, () => {
    if (news !== null) setTold([...told, news]);
  });

  // What fades out keeps its texts.
  const [shown, setShown] = useState(status);
  // Setting state while rendering makes React render again at once, and the comparison ends that
  // after one round. Once the news is unwanted nothing is copied, so the last texts stay.
  if (isWanted && shown !== status) setShown(status);
  const { shouldRender, progress } = useMountTransition(isWanted);
  const shownPhase = derivePhase(shown);
  // This return must stay below all the hooks, whose order may not change between renders. It also
  // rules out 'hidden' for the lookup of the texts.
  if (!shouldRender || shownPhase === 'hidden') return null;

  const { icon, title } = PHASE_COPY[shownPhase];
  const subtitle = subtitleOf(shownPhase, shown);
  const isError = shownPhase === 'error';
  // The strip slides down as it appears: 16 above its place at 0, 8 at 0.5, and in place at 1.
  const translateY = progress.interpolate({ inputRange: [0, 1], outputRange: [-16, 0] });
  return (
    <Animated.View
      role={isError ? 'alert' : 'summary'}
      aria-live="polite"
      aria-label={subtitle ? `${title}. ${subtitle}` : title}
      style={[styles.strip, { opacity: progress, transform: [{ translateY }] }]}
    >
      <View style={styles.row}>
        {isError ? null : <ActivityIndicator size="large" color={TV_COLORS.BUTTON_PRIMARY} />}
        <View style={styles.texts}>
          <FittedText numberOfLines={1} style={[styles.title, isError && styles.error]}>
            <FittedText aria-hidden>{`${icon} `}</FittedText>
            {title}
          </FittedText>
          {subtitle ? (
            <FittedText numberOfLines={2} style={styles.subtitle}>
              {subtitle}
            </FittedText>
          ) : null}
        </View>
      </View>
      <UpdateProgressBar
        isDownloading={shownPhase === 'downloading'}
        downloadProgress={shown.downloadProgress}
      />
    </Animated.View>
  );
});

function createStyles(fit: Fit) {
  return StyleSheet.create({
    strip: createStripStyle(fit),
    row: { flexDirection: 'row', alignItems: 'center', gap: fit(36) },
    texts: { flex: 1 },
    title: { color: TV_COLORS.TITLE_TEXT, fontSize: fit(42), lineHeight: fit(54), fontWeight: 'bold' },
    error: { color: TV_COLORS.ERROR_RED },
    subtitle: { color: TV_COLORS.MESSAGE_TEXT, fontSize: fit(34), lineHeight: fit(46) },
  });
}
