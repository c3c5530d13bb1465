/*
 * Shows one of two notices about the price table's data, taking wording and background together
 * from one table keyed by kind.
 */
import { StyleSheet } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { COLORS, withAlpha } from '../../constants/colorPalettes';

const NOTICES = {
  refreshing: { text: '🔄 Atualizando tabela...', backgroundColor: withAlpha(COLORS.PRIMARY, 0.9) },
  outdated: { text: '⚠️ Dados podem estar desatualizados', backgroundColor: withAlpha(COLORS.WARNING, 0.9) },
} as const;

export function StatusNotice({ kind }: { kind: keyof typeof NOTICES }) {
  const { text, backgroundColor } = NOTICES[kind];
  return <FittedText style={[styles.notice, { backgroundColor }]}>{text}</FittedText>;
}

/**
 * The radius is half the line height, 17 of 34, so a single line ends in half circles.
 */
const styles = StyleSheet.create({
  notice: {
    paddingHorizontal: 14,
    borderRadius: 17,
    color: COLORS.TEXT,
    fontSize: 16,
    lineHeight: 34,
    includeFontPadding: false,
  },
});
