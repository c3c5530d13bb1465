/*
 * Fills the screen with a message in place of a price table. The variant picks an entry of
 * `VARIANTS`, and the fields of that entry decide what is drawn: one with an icon shows it, one
 * without gets a spinner instead, and a hint appears only where there is one.
 */
import { useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { showContentNotice } from '../../services/player/contentNotice';
import { FittedText } from '../FittedText';

interface PriceTablePlaceholderProps {
  /**
   * Left out, it follows `showSpinner`: true gives 'loading', false gives 'empty'.
   */
  variant?: 'loading' | 'empty' | 'error';
  /** Takes the place of the main text. */
  message?: string;
  /**
   * Counts only where no variant is given: with 'error' the warning icon is drawn, whatever this
   * says.
   */
  showSpinner?: boolean;
}

/**
 * `as const` keeps the shape of each entry, so that the `in` checks below can tell which ones have
 * an icon or a hint.
 */
const VARIANTS = {
  loading: { text: 'Carregando tabela de preços...', color: COLORS.PRIMARY },
  empty: {
    icon: '🏷️',
    iconLabel: 'Vazio',
    text: 'Nenhuma tabela de preços disponível',
    hint: 'Configure suas tabelas de preço no dashboard',
    color: COLORS.SECONDARY_TEXT,
  },
  error: {
    icon: '⚠️',
    iconLabel: 'Erro',
    text: 'Erro ao carregar tabela de preços',
    hint: 'Tentando novamente automaticamente...',
    color: COLORS.ERROR,
  },
} as const;

/** Says why there are no prices, or no page, to be seen. */
export function PriceTablePlaceholder({
  showSpinner = false,
  variant = showSpinner ? 'loading' : 'empty',
  message,
}: PriceTablePlaceholderProps) {
  // Once for each mounting, not again when the variant changes. If the function returns another,
  // React takes that as its cleanup.
  useEffect(showContentNotice, []);
  const look = VARIANTS[variant];
  // Only a missing message falls back to the variant's text. The hint remains the variant's own in
  // either case.
  const text = message ?? look.text;
  return (
    <View style={styles.screen} role="alert" aria-label={text}>
      {'icon' in look ? (
        <FittedText style={styles.icon} aria-label={look.iconLabel}>
          {look.icon}
        </FittedText>
      ) : (
        <ActivityIndicator size="large" color={look.color} />
      )}
      <FittedText style={[styles.text, { color: look.color }]}>{text}</FittedText>
      {'hint' in look && <FittedText style={styles.hint}>{look.hint}</FittedText>}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 40,
    backgroundColor: COLORS.BACKGROUND,
  },
  icon: { fontSize: 56 },
  text: { fontSize: 24, fontWeight: '600', textAlign: 'center' },
  hint: { maxWidth: 600, fontSize: 18, color: COLORS.SECONDARY_TEXT, textAlign: 'center' },
});
