/** So much of the picture many televisions cut off at each side: what somebody has to read or reach stays out of it. */
export const CROPPED_EDGE = '5%';

/** The style of what fills the rest. */
export const UNCROPPED = {
  position: 'absolute',
  top: CROPPED_EDGE,
  bottom: CROPPED_EDGE,
  left: CROPPED_EDGE,
  right: CROPPED_EDGE,
} as const;
