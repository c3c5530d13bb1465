/** Every shared constant in one place. */
export * from './apiConfig';
export * from './colorPalettes';
export * from './events';
export * from './timingConstants';
