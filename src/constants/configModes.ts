/** What the screen shows: its playlist, a price table, or a page of the layout editor. */
export const TVConfigMode = {
  PLAYLIST: 'playlist',
  PRICE_TABLE: 'price_table',
  EDITOR: 'editor',
} as const;

export type TVConfigMode = (typeof TVConfigMode)[keyof typeof TVConfigMode];

export const TV_CONFIG_MODE_VALUES = Object.values(TVConfigMode);

export function isTVConfigMode(value: unknown): value is TVConfigMode {
  return TV_CONFIG_MODE_VALUES.some((mode) => mode === value);
}

export const isPriceTableMode = (mode: TVConfigMode): boolean => mode === TVConfigMode.PRICE_TABLE;
