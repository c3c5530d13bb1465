import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { device } from '../../platform';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { TV_COLORS } from './updateHeaderTheme';

interface UpdateActionButtonsProps {
  proceedText: string;
  dismissText: string;
  isDownloading: boolean;
  /** The button that a first "select" presses. */
  initiallySelected: Selected;
  onProceed: () => void;
  onDismiss: () => void;
}

type Selected = 'proceed' | 'dismiss';

export function UpdateActionButtons(props: UpdateActionButtonsProps) {
  const { proceedText, dismissText, isDownloading } = props;
  const styles = useFittedStyles(createStyles);
  const [selected, setSelected] = useState(props.initiallySelected);
  useEffect(
    () =>
      device.nativeServices.on('onTVKeyEvent', ({ keyName, action }) => {
        if (action !== 'down') return;
        if (keyName === 'left') setSelected('proceed');
        if (keyName === 'right') setSelected('dismiss');
      }),
    [],
  );

  return (
    <View style={styles.row}>
      <View onFocus={() => setSelected('proceed')}>
        <FocusableButton
          label={proceedText}
          isDisabled={isDownloading}
          hasTVPreferredFocus={selected === 'proceed'}
          onPress={props.onProceed}
          style={[
            styles.button,
            styles.proceed,
            selected === 'proceed' && styles.selected,
            isDownloading && styles.disabled,
          ]}
        >
          {isDownloading ? (
            <ActivityIndicator color={TV_COLORS.WHITE} />
          ) : (
            <FittedText style={[styles.text, selected === 'proceed' && styles.selectedText]}>
              {proceedText}
            </FittedText>
          )}
        </FocusableButton>
      </View>
      <View onFocus={() => setSelected('dismiss')}>
        <FocusableButton
          label={dismissText}
          hasTVPreferredFocus={selected === 'dismiss'}
          onPress={props.onDismiss}
          style={[styles.button, styles.dismiss, selected === 'dismiss' && styles.selected]}
        >
          <FittedText
            style={[styles.text, styles.dismissText, selected === 'dismiss' && styles.selectedText]}
          >
            {dismissText}
          </FittedText>
        </FocusableButton>
      </View>
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    row: { flexDirection: 'row', gap: fit(36) },
    button: {
      minWidth: fit(300),
      height: fit(92),
      paddingHorizontal: fit(28),
      borderWidth: fit(4),
      outlineColor: TV_COLORS.TITLE_TEXT,
    },
    proceed: { backgroundColor: TV_COLORS.BUTTON_PRIMARY, borderColor: TV_COLORS.BUTTON_PRIMARY },
    dismiss: { backgroundColor: TV_COLORS.CONTAINER_BG, borderColor: TV_COLORS.BUTTON_SECONDARY },
    selected: { backgroundColor: TV_COLORS.WARNING_ORANGE, borderColor: TV_COLORS.WARNING_ORANGE },
    disabled: { opacity: 0.5 },
    text: { color: TV_COLORS.WHITE, fontSize: fit(34), lineHeight: fit(46), fontWeight: 'bold' },
    dismissText: { color: TV_COLORS.MESSAGE_TEXT },
    // White on orange doesn't read from afar.
    selectedText: { color: TV_COLORS.TITLE_TEXT },
  });
}
