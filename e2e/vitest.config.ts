import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: {
    alias: { 'react-native': 'react-native-web' },
  },
  test: {
    include: ['e2e/**/*.test.{ts,tsx}'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // The journeys share one machine's attention: side by side they would time each other out.
    fileParallelism: false,
    // They run in real time: a pause of the machine spoils one, a fault spoils it every time.
    retry: 2,
  },
});
