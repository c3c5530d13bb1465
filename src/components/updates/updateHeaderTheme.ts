import type { ViewStyle } from 'react-native';

import type { Fit } from '../../hooks/useFittedStyles';

/** White strips, so that black text reads from afar whatever plays under them. */
export const TV_COLORS = {
  CONTAINER_BG: '#FFFFFF',
  BORDER_COLOR: '#E0E0E0',
  TITLE_TEXT: '#000000',
  MESSAGE_TEXT: '#333333',
  VERSION_TEXT: '#666666',
  WHITE: '#FFFFFF',
  SUCCESS_GREEN: '#00AA00',
  WARNING_ORANGE: '#FF8800',
  ERROR_RED: '#CC0000',
  BUTTON_PRIMARY: '#0066CC',
  BUTTON_SECONDARY: '#666666',
} as const;

/** Where this build belongs, as its updates and its server do. */
export { getAppVariant as getEnvironment } from '../../constants/apiConfig';

export const ENVIRONMENT_COLORS = { development: '#FFA500', production: '#00AA00' } as const;

/** Across the whole width; the text stays clear of the edges, which some televisions cut off. */
export const createStripStyle = (fit: Fit) =>
  ({
    paddingVertical: fit(28),
    paddingHorizontal: fit(40),
    borderWidth: fit(4),
    borderRadius: fit(24),
    borderColor: TV_COLORS.BORDER_COLOR,
    backgroundColor: TV_COLORS.CONTAINER_BG,
    boxShadow: `0px ${fit(8)}px ${fit(12)}px rgba(0, 0, 0, 0.15)`,
  }) satisfies ViewStyle;
