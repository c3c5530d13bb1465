/*
 * Catches errors from the update strips, and offers a way out if somebody is watching. The
 * catching and retrying are left to RecoveryBoundary, which gets its texts and delays from the
 * rules here. Its fallback is either nothing or a panel with two choices: try again, or go on
 * without updates, which leads to a second panel with a single OK. Both the first choice and that
 * OK call the retry handed over by the boundary.
 */
import { type ComponentProps, type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { COLORS } from '../../constants/colorPalettes';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { device } from '../../platform';
import { getLogger } from '../../services/logging/getLogger';
import { describeError } from '../boundaries/ErrorBoundary';
import { RecoveryBoundary, type RecoveryRules } from '../boundaries/RecoveryBoundary';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';

const log = getLogger('update-error-boundary');

/**
 * One object for all instances, made when the module loads. The endless number of retries goes
 * with a longest delay of 10 * 60,000 ms, that is ten minutes, against a base of five seconds.
 */
const rules: RecoveryRules = {
  log,
  caught: 'Update system error caught',
  // Adds to the common description whether the updater is enabled, read at the time of the error
  // and not when the module loads.
  describe: (error, componentStack) => ({
    ...describeError(error, componentStack),
    updatesEnabled: device.updater.isEnabled,
  }),
  retryTexts: {
    scheduling: 'Attempting auto recovery for update system',
    performing: 'Auto recovery completed',
  },
  status: '🔧 Tentando recuperar...',
  // The player does well without these strips: nothing is restarted for them.
  maxRetries: Infinity,
  baseDelayMs: 5000,
  maxDelayMs: 10 * 60_000,
  pauseMs: 0,
  pauseStatus: '',
};

interface UpdateErrorBoundaryProps {
  children: ReactNode;
  fallbackMessage: string;
  /** Somebody is there to read of the failure; otherwise nothing may lie over the content. */
  isWatched: boolean;
  /**
   * Not touched here: it reaches the boundary with the children through the spread props.
   */
  onError?: (error: Error) => void;
}

/**
 * With nobody watching the fallback is null, so a failure leaves the place empty. The rules are
 * the same either way.
 */
export function UpdateErrorBoundary({ isWatched, fallbackMessage, ...props }: UpdateErrorBoundaryProps) {
  return (
    <RecoveryBoundary
      {...props}
      rules={rules}
      fallback={isWatched ? (retry) => <Failure message={fallbackMessage} onRetry={retry} /> : null}
    />
  );
}

function Failure({ message, onRetry }: { message: string; onRetry: () => void }) {
  const styles = useFittedStyles(createStyles);
  // Lives only as long as this panel. Once the fallback is taken away, a later failure starts
  // again with the two choices.
  const [isDeclined, setDeclined] = useState(false);
  const decline = () => {
    log.info('Updates disabled by user due to errors');
    setDeclined(true);
  };
  // Both hooks stand above this branch, so that their order is the same for either panel. Each
  // panel names one choice as the preferred focus, which leaves the remote control a place to
  // start.
  if (isDeclined) {
    return (
      <View role="alert" style={styles.panel}>
        <FittedText style={styles.title}>Updates Desabilitados</FittedText>
        <FittedText style={styles.message}>
          O sistema de updates foi temporariamente desabilitado devido a erros. O app continuará funcionando
          normalmente.
        </FittedText>
        <Choice label="OK" onPress={onRetry} hasTVPreferredFocus />
      </View>
    );
  }
  return (
    <View role="alert" style={styles.panel}>
      <FittedText style={styles.title}>🔄</FittedText>
      <FittedText style={styles.title}>Problema com Updates</FittedText>
      <FittedText style={styles.message}>{message}</FittedText>
      <FittedText style={styles.message}>{rules.status}</FittedText>
      <View style={styles.choices}>
        <Choice label="Tentar Novamente" onPress={onRetry} hasTVPreferredFocus />
        <Choice label="Continuar sem Updates" onPress={decline} />
      </View>
    </View>
  );
}

/**
 * Taken from the button's own props, so the types follow when those change.
 */
type ChoiceProps = Pick<ComponentProps<typeof FocusableButton>, 'label' | 'onPress' | 'hasTVPreferredFocus'>;

/**
 * The label is given twice: to the button as its name, and as the text to be seen.
 */
function Choice(props: ChoiceProps) {
  const styles = useFittedStyles(createStyles);
  return (
    <FocusableButton {...props} style={styles.choice}>
      <FittedText style={styles.message}>{props.label}</FittedText>
    </FocusableButton>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    panel: {
      alignSelf: 'center',
      alignItems: 'center',
      gap: fit(16),
      margin: fit(48),
      padding: fit(40),
      borderRadius: fit(24),
      backgroundColor: COLORS.SURFACE,
    },
    title: { color: COLORS.WARNING, fontSize: fit(40), lineHeight: fit(52), fontWeight: 'bold' },
    choices: { flexDirection: 'row', gap: fit(36) },
    choice: { paddingVertical: fit(16), paddingHorizontal: fit(28), borderWidth: fit(4) },
    message: { color: COLORS.TEXT, fontSize: fit(32), lineHeight: fit(42), textAlign: 'center' },
  });
}
