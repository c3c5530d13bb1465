import { ActivityIndicator, StyleSheet } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { WifiButton } from '../network/WifiButton';
import { PairingCard } from './PairingCard';

interface CodeGenerationErrorProps {
  error?: string;
  onRetry: () => void;
  isRetrying?: boolean;
  retryButtonText?: string;
  showRetryButton?: boolean;
  /** Maybe nobody has told the television of the network yet, or it is another one now. */
  isOffline?: boolean;
}

export function CodeGenerationError({
  error = 'Erro desconhecido ao gerar código',
  onRetry,
  isRetrying = false,
  retryButtonText = 'Tentar Novamente',
  showRetryButton = true,
  isOffline = false,
}: CodeGenerationErrorProps) {
  const { styles, spinnerSize } = useFittedStyles(createStyles);
  const buttonText = isRetrying ? 'Tentando novamente...' : retryButtonText;
  return (
    <PairingCard role="alert" aria-label={`Erro: ${error}`} color={COLORS.ERROR} style={styles.card}>
      <FittedText role="img" aria-label="Ícone de erro" style={styles.icon}>
        ⚠️
      </FittedText>
      <FittedText style={styles.text}>{error}</FittedText>
      {showRetryButton && (
        <FocusableButton
          label={buttonText}
          onPress={onRetry}
          isDisabled={isRetrying}
          hasTVPreferredFocus
          style={styles.button}
        >
          {isRetrying && <ActivityIndicator size={spinnerSize} color={COLORS.TEXT} />}
          <FittedText style={styles.buttonText}>{buttonText}</FittedText>
        </FocusableButton>
      )}
      {isOffline && <WifiButton />}
    </PairingCard>
  );
}

function createStyles(fit: Fit) {
  return {
    spinnerSize: fit(38),
    styles: StyleSheet.create({
      card: { gap: fit(20), paddingVertical: fit(48) },
      icon: { color: COLORS.WARNING, fontSize: fit(72), lineHeight: fit(90) },
      text: { color: COLORS.TEXT, fontSize: fit(39), lineHeight: fit(52), textAlign: 'center' },
      button: { gap: fit(20), width: fit(640), height: fit(104), marginVertical: fit(10) },
      buttonText: { color: COLORS.TEXT, fontSize: fit(40), lineHeight: fit(52), fontWeight: '600' },
    }),
  };
}
