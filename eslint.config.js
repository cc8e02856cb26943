/* global __dirname */
const { readdirSync } = require('node:fs');
const { defineConfig } = require('eslint/config');
const expo = require('eslint-config-expo/flat');
/**
 * Turns off the rules that concern formatting, so it has to follow expo in the list below, where
 * later entries win.
 */
const prettier = require('eslint-config-prettier/flat');

/** `src/` from the ground up. A folder takes nothing from those after it. */
const FLOORS = [
  'tools',
  'platform',
  'core',
  'updates',
  'i18n',
  'ui',
  'servers',
  'routing',
  'api',
  'catalogue',
  'queries',
  'vpn',
  'telemetry',
  'commerce',
  'session',
  'navigation',
  'messaging',
  'screens',
  'app',
];

/** The folders of `src/screens/`. None takes anything from another, except from "shared". */
const AREAS = readdirSync(`${__dirname}/src/screens`, { withFileTypes: true })
  .filter((entry) => entry.isDirectory())
  .map(({ name }) => name);

// The import zones are worked out from the two lists. For "core", at index 2, everything from
// "updates" to "app" is refused, while "tools" and "platform" stay open to it; "app" has nothing
// above it, so slice(0, -1) leaves it without a zone. An area is refused its neighbours but not
// "shared", and "shared" is refused all the other areas. Areas are read from the disk, so a new
// one is covered by itself; a new folder of src/ has no zone until it is put into FLOORS at its
// height.
module.exports = defineConfig([
  { ignores: ['dist/*', '.expo/*', 'node_modules/*'] },
  expo,
  prettier,
  {
    files: ['**/*.ts', '**/*.tsx'],
    rules: {
      'import/no-cycle': 'error',
      'import/first': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-require-imports': 'off',
    },
  },
  {
    files: ['src/**/*.ts', 'src/**/*.tsx'],
    // A test may set up whatever its subject runs in.
    ignores: ['**/*.test.*', '**/test*.ts', '**/test*.tsx'],
    rules: {
      'import/no-restricted-paths': [
        'error',
        {
          zones: [
            ...FLOORS.slice(0, -1).map((floor, index) => ({
              target: `./src/${floor}`,
              from: FLOORS.slice(index + 1).map((above) => `./src/${above}`),
              message: `"${floor}" lies below it.`,
            })),
            ...AREAS.map((area) => ({
              target: `./src/screens/${area}`,
              from: AREAS.filter((other) => ![area, 'shared'].includes(other)).map(
                (other) => `./src/screens/${other}`,
              ),
              message: 'What two areas use belongs in "shared" or on a lower floor.',
            })),
          ],
        },
      ],
    },
  },
  {
    files: ['src/**/*.tsx'],
    ignores: ['src/platform/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          name: 'react-native',
          importNames: ['Pressable'],
          message: 'The one of "@/platform/pressable" shows when it has the focus.',
        },
      ],
    },
  },
]);
