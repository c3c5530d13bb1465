import { createMemoryDevice } from './memory';

// Bundlers take `current.android.ts` or `current.web.ts` in place of this file; unit tests run on memory.
export const current = createMemoryDevice();
