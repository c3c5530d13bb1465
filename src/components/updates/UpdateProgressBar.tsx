import { StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { FittedText } from '../FittedText';
import { TV_COLORS } from './updateHeaderTheme';
import { IDLE_SECONDS } from './useIdleCountdown';

interface UpdateProgressBarProps {
  isDownloading: boolean;
  /** In percent. */
  downloadProgress: number;
  /** Seconds until what holds the bar goes away. */
  remainingTime?: number;
}

export function UpdateProgressBar({
  isDownloading,
  downloadProgress,
  remainingTime,
}: UpdateProgressBarProps) {
  if (isDownloading) return <Bar percent={downloadProgress} color={TV_COLORS.SUCCESS_GREEN} />;
  if (remainingTime === undefined) return null;
  return <Leaving seconds={remainingTime} />;
}

function Leaving({ seconds }: { seconds: number }) {
  const styles = useFittedStyles(createStyles);
  return (
    <>
      <Bar percent={(seconds / IDLE_SECONDS) * 100} color={TV_COLORS.WARNING_ORANGE} />
      <FittedText style={styles.leaving}>{`Saindo em ${seconds}s`}</FittedText>
    </>
  );
}

function Bar({ percent, color }: { percent: number; color: string }) {
  const styles = useFittedStyles(createStyles);
  return (
    <View role="progressbar" aria-valuenow={Math.round(percent)} style={styles.track}>
      <View style={[styles.filled, { width: `${percent}%`, backgroundColor: color }]} />
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    track: {
      height: fit(12),
      marginTop: fit(16),
      borderRadius: fit(6),
      backgroundColor: TV_COLORS.BORDER_COLOR,
      overflow: 'hidden',
    },
    filled: { height: '100%' },
    leaving: { color: TV_COLORS.VERSION_TEXT, fontSize: fit(26), lineHeight: fit(36) },
  });
}
