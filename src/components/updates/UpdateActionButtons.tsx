/*
 * Draws the two answers to an offered update, side by side. The component keeps no state of its
 * own: the parent says whether a download runs and which button starts with the focus, and hears
 * of presses through the callbacks. During a download the first button is disabled and shows a
 * spinner, while the second can still be pressed. Each button tells its content whether it is
 * selected, so that the text changes colour along with the background.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { getLogger } from '../../services/logging/getLogger';
import { FittedText } from '../FittedText';
import { FocusableButton } from '../FocusableButton';
import { TV_COLORS } from './updateHeaderTheme';

const log = getLogger('update-header');

interface UpdateActionButtonsProps {
  /**
   * Serves as the button's label as well, so the button keeps its name while the spinner replaces
   * the text.
   */
  downloadButtonText: string;
  dismissButtonText: string;
  /**
   * Governs only the download button: it disables it, dims it to half and swaps its text for the
   * spinner.
   */
  isDownloading: boolean;
  /** The button that a first "select" presses. */
  initiallySelected: 'download' | 'dismiss';
  onDownloadPress: () => void;
  onDismissPress: () => void;
}

export function UpdateActionButtons(props: UpdateActionButtonsProps) {
  const { downloadButtonText, dismissButtonText, isDownloading, initiallySelected } = props;
  const styles = useFittedStyles(createStyles);
  return (
    <View style={styles.row}>
      <FocusableButton
        label={downloadButtonText}
        isDisabled={isDownloading}
        hasTVPreferredFocus={initiallySelected === 'download'}
        onFocus={() => log.info('Focus moved to download button')}
        onPress={props.onDownloadPress}
        style={[styles.button, styles.download, isDownloading && styles.disabled]}
        focusedStyle={styles.selected}
      >
        {(isSelected) =>
          isDownloading ? (
            <ActivityIndicator color={TV_COLORS.WHITE} />
          ) : (
            <FittedText style={[styles.text, isSelected && styles.selectedText]}>
              {downloadButtonText}
            </FittedText>
          )
        }
      </FocusableButton>
      <FocusableButton
        label={dismissButtonText}
        hasTVPreferredFocus={initiallySelected === 'dismiss'}
        onFocus={() => log.info('Focus moved to dismiss button')}
        onPress={props.onDismissPress}
        style={[styles.button, styles.dismiss]}
        focusedStyle={styles.selected}
      >
        {(isSelected) => (
          <FittedText style={[styles.text, styles.dismissText, isSelected && styles.selectedText]}>
            {dismissButtonText}
          </FittedText>
        )}
      </FocusableButton>
    </View>
  );
}

/**
 * The height is fixed, so the thicker border of a selected button grows inwards and moves nothing
 * around it. Before fitting, a line of 46 and two borders of 8 take 62 of the 92. In the style
 * lists later entries win, which is why selectedText stands last, after dismissText.
 */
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
