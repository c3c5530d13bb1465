/** Colours are texts of the form #RRGGBB or rgba(r, g, b, a). */

/** Pairing, splash, error and lock screens, banners and the local-mode screens. */
export const COLORS = {
  PRIMARY: '#007AFF',
  SUCCESS: '#34C759',
  ERROR: '#FF3B30',
  WARNING: '#FF9500',
  BACKGROUND: '#000000',
  SURFACE: '#1C1C1E',
  TEXT: '#FFFFFF',
  SECONDARY_TEXT: '#8E8E93',
} as const;

/** The media screen and the player's status screens. */
export const PLAYER_COLORS = {
  BRAND: '#FF6B00',
  BACKDROP: '#000000',
  BACKDROP_SCRIM: 'rgba(0, 0, 0, 0.85)',
  TITLE: '#FFFFFF',
  SUBTITLE: '#CCCCCC',
  HINT: '#888888',
} as const;

/** The network and WiFi settings. */
export const ADMIN_COLORS = {
  SUCCESS: '#4CAF50',
  SUCCESS_ALT: '#8BC34A',
  DANGER: '#F44336',
  DANGER_SOFT: '#FF8A80',
  WARNING: '#FF9800',
  WARNING_ALT: '#FFC107',
  INFO: '#4FC3F7',
  ACCENT: '#2196F3',
  ACCENT_LIGHT: '#64B5F6',
  ACCENT_DARK: '#1976D2',
  BG_DEEP: '#0F0F23',
  BG_DEEPEST: '#0A0A1A',
  BG_NAVY_1: '#1A1A2E',
  BG_NAVY_2: '#16213E',
  SURFACE_NAVY: '#2A3A5E',
  SURFACE_NAVY_ALT: '#2A4A7E',
  SURFACE_VIOLET: '#2A2A4E',
  SURFACE_SUCCESS: '#1A3A1A',
  GRAY_900: '#222222',
  GRAY_800: '#333333',
  GRAY_700: '#444444',
  GRAY_600: '#555555',
  GRAY_500: '#666666',
  GRAY_400: '#888888',
  GRAY_300: '#999999',
  GRAY_200: '#AAAAAA',
  GRAY_100: '#BBBBBB',
  TEXT: '#FFFFFF',
  TEXT_WARN: '#FFE0B2',
  SCRIM: 'rgba(0, 0, 0, 0.85)',
  SCRIM_SOFT: 'rgba(0, 0, 0, 0.8)',
  TINT_WARNING: 'rgba(255, 152, 0, 0.15)',
  TINT_WARNING_STRONG: 'rgba(255, 152, 0, 0.3)',
  TINT_DANGER: 'rgba(244, 67, 54, 0.15)',
  TINT_INFO: 'rgba(33, 150, 243, 0.9)',
} as const;

/** The maintenance indicator. */
export const MAINTENANCE_COLORS = {
  ACCENT: '#FBBF24',
  TEXT: '#FDE68A',
  SURFACE: 'rgba(120, 53, 15, 0.85)',
  BORDER: 'rgba(251, 191, 36, 0.6)',
  EXPIRING: '#FB923C',
} as const;

/** Price tables and layouts. */
export const PRICE_TABLE_COLORS = {
  ACCENT: '#e74c3c',
  PRICE: '#2e7d32',
  CARD_SURFACE: '#1a1a1a',
  BORDER: '#333333',
  ITEM_TEXT: '#FFFFFF',
} as const;

/** The colour made translucent; one that isn't hexadecimal comes back as it is. */
export function withAlpha(color: string, alpha: number): string {
  const digits = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(color.trim())?.[1];
  if (digits === undefined) return color;
  const pairs = digits.length === 3 ? [...digits].map((digit) => digit + digit) : digits.match(/../g);
  const channels = (pairs ?? []).slice(0, 3).map((pair) => parseInt(pair, 16));
  const opacity = Math.round(Math.min(Math.max(alpha, 0), 1) * 1000) / 1000;
  return `rgba(${[...channels, opacity].join(', ')})`;
}
