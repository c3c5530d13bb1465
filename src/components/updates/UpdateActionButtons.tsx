import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { device } from '../../platform';
import { getLogger } from '../../services/logging/getLogger';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { TV_COLORS } from './updateHeaderTheme';

const log = getLogger('update-header');

interface UpdateActionButtonsProps {
  downloadButtonText: string;
  dismissButtonText: string;
  isDownloading: boolean;
  /** The button that a first "select" presses. */
  initiallySelected: Selected;
  onDownloadPress: () => void;
  onDismissPress: () => void;
}

type Selected = 'download' | 'dismiss';

export function UpdateActionButtons(props: UpdateActionButtonsProps) {
  const { downloadButtonText, dismissButtonText, isDownloading } = props;
  const styles = useFittedStyles(createStyles);
  const [selected, setSelected] = useState(props.initiallySelected);
  useEffect(
    () =>
      device.nativeServices.on('onTVKeyEvent', ({ keyName, action }) => {
        if (action !== 'down') return;
        if (keyName !== 'left' && keyName !== 'right') return;
        const button = keyName === 'left' ? 'download' : 'dismiss';
        log.info(`Focus moved to ${button} button`);
        setSelected(button);
      }),
    [],
  );

  return (
    <View style={styles.row}>
      <View onFocus={() => setSelected('download')}>
        <FocusableButton
          label={downloadButtonText}
          isDisabled={isDownloading}
          hasTVPreferredFocus={selected === 'download'}
          onPress={props.onDownloadPress}
          style={[
            styles.button,
            styles.download,
            selected === 'download' && styles.selected,
            isDownloading && styles.disabled,
          ]}
        >
          {isDownloading ? (
            <ActivityIndicator color={TV_COLORS.WHITE} />
          ) : (
            <FittedText style={[styles.text, selected === 'download' && styles.selectedText]}>
              {downloadButtonText}
            </FittedText>
          )}
        </FocusableButton>
      </View>
      <View onFocus={() => setSelected('dismiss')}>
        <FocusableButton
          label={dismissButtonText}
          hasTVPreferredFocus={selected === 'dismiss'}
          onPress={props.onDismissPress}
          style={[styles.button, styles.dismiss, selected === 'dismiss' && styles.selected]}
        >
          <FittedText
            style={[styles.text, styles.dismissText, selected === 'dismiss' && styles.selectedText]}
          >
            {dismissButtonText}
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
      minWidth: fit(360),
      height: fit(92),
      paddingHorizontal: fit(28),
      borderWidth: fit(4),
      outlineColor: TV_COLORS.TITLE_TEXT,
    },
    download: { backgroundColor: TV_COLORS.BUTTON_PRIMARY, borderColor: TV_COLORS.BUTTON_PRIMARY },
    dismiss: { backgroundColor: TV_COLORS.CONTAINER_BG, borderColor: TV_COLORS.BUTTON_SECONDARY },
    selected: {
      borderWidth: fit(8),
      backgroundColor: TV_COLORS.WARNING_ORANGE,
      borderColor: TV_COLORS.WARNING_ORANGE,
    },
    disabled: { opacity: 0.5 },
    text: { color: TV_COLORS.WHITE, fontSize: fit(34), lineHeight: fit(46), fontWeight: 'bold' },
    dismissText: { color: TV_COLORS.MESSAGE_TEXT },
    // White on orange doesn't read from afar.
    selectedText: { color: TV_COLORS.TITLE_TEXT },
  });
}
