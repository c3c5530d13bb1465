import { createContext } from 'react';

/** Whether the tags of offers pulse: the canvas says it for its blocks, and each block for its card. */
export const PromoAnimation = createContext(true);
