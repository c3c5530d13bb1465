import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: {
    alias: { 'react-native': 'react-native-web' },
  },
  // The whole player is drawn in many of these tests, by a React without its own checks.
  oxc: { jsx: { development: false } },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'simulator/**/*.test.ts'],
    restoreMocks: true,
    silent: 'passed-only',
    // Whole players run in these tests, also on machines that are busy with something else.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    unstubGlobals: true,
    // What a player of a finished test still logs while the worker closes is no fault.
    onUnhandledError: ({ message }) =>
      message !== '[vitest-worker]: Closing rpc while "onUserConsoleLog" was pending',
  },
});
