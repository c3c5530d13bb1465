import { availableParallelism } from 'node:os';

import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: {
    alias: { 'react-native': 'react-native-web' },
  },
  test: {
    include: ['e2e/**/*.test.{ts,tsx}'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // Each has a browser, a television and a service of its own, in real time: more at once would time each other out.
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2.5)),
  },
});
