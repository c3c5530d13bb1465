import reactHooks from 'eslint-plugin-react-hooks';
import tseslint from 'typescript-eslint';

/** The layers of src/, the lowest first. A file may import from its own layer and from lower ones. */
const LAYERS = [
  'lib',
  'contracts',
  'platform',
  'constants',
  'services',
  'stores',
  'hooks',
  'components',
  'screens',
];

/** Only the device layer knows which device it is; everything else asks it. */
const DEVICE_MODULES = ['expo', 'expo-*', '@react-native-async-storage/*', '@react-native-community/*'];

/** What the player uses beside the language. Look whether a television has it before you add to it: Node.js has more. */
const TELEVISION_GLOBALS = [
  'AbortController',
  'AbortSignal',
  'FormData',
  'TextEncoder',
  'URL',
  'atob',
  'clearInterval',
  'clearTimeout',
  'console',
  'performance',
  'queueMicrotask',
  'requestAnimationFrame',
  'setInterval',
  'setTimeout',
];
/** What it has only for the device layer. */
const DEVICE_GLOBALS = ['ErrorUtils', 'HermesInternal', 'WebSocket', 'XMLHttpRequest'];
/** What a television's `Intl` lacks. */
const MISSING_FORMATS = [
  'DisplayNames',
  'ListFormat',
  'Locale',
  'PluralRules',
  'RelativeTimeFormat',
  'Segmenter',
];

const readonly = (names) => Object.fromEntries(names.map((name) => [name, 'readonly']));

function layerRule(layer) {
  const higher = LAYERS.slice(LAYERS.indexOf(layer) + 1);
  const patterns = [];
  // The contracts have a folder of screens of their own.
  const up = layer === 'contracts' ? '[.][.]/[.][.]' : '[.][.]';
  if (higher.length > 0) {
    patterns.push({
      regex: `${up}/(${higher.join('|')})(/|$)`,
      message: 'Imports go down only.',
    });
  }
  if (layer !== 'platform') patterns.push({ group: DEVICE_MODULES, message: 'Ask src/platform/ instead.' });
  return {
    files: [`src/${layer}/**/*.{ts,tsx}`],
    ignores: ['**/*.test.{ts,tsx}'],
    rules: { 'no-restricted-imports': ['error', { patterns }] },
  };
}

export default tseslint.config(
  { ignores: ['node_modules/', 'android/', 'dist/', '.expo/', '.simulator/', 'coverage/'] },
  ...tseslint.configs.recommended,
  {
    files: ['**/*.{ts,tsx}'],
    extends: [...tseslint.configs.recommendedTypeCheckedOnly],
    languageOptions: { parserOptions: { projectService: true } },
    rules: {
      '@typescript-eslint/consistent-type-imports': 'error',
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/require-await': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/switch-exhaustiveness-check': 'error',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  // The bundler loads its settings as CommonJS.
  { files: ['**/*.cjs'], rules: { '@typescript-eslint/no-require-imports': 'off' } },
  { files: ['**/*.{ts,tsx}'], ...reactHooks.configs.flat.recommended },
  ...LAYERS.map(layerRule),
  {
    // Slices and handlers are closures: none of them uses `this`, and the stores hand them out one by one.
    files: ['src/stores/**/*.ts'],
    rules: { '@typescript-eslint/unbound-method': 'off' },
  },
  {
    files: ['src/**/*.{ts,tsx}'],
    ignores: [
      'src/platform/{browser,memory}/**',
      'src/platform/views/VideoView.tsx',
      '**/testing/**',
      '**/*.test.{ts,tsx}',
    ],
    languageOptions: {
      // Without the page's types, which would count as there.
      parserOptions: { lib: ['es2022'] },
      globals: readonly(TELEVISION_GLOBALS),
    },
    rules: {
      'no-undef': 'error',
      'no-restricted-properties': [
        'error',
        ...MISSING_FORMATS.map((property) => ({ object: 'Intl', property, message: 'Televisions lack it.' })),
      ],
    },
  },
  { files: ['src/platform/**/*.{ts,tsx}'], languageOptions: { globals: readonly(DEVICE_GLOBALS) } },
);
