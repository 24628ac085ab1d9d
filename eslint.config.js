import prettier from 'eslint-config-prettier'
import regexp from 'eslint-plugin-regexp'
import vue from 'eslint-plugin-vue'
import tseslint from 'typescript-eslint'

/** Imports point inwards: shared code knows nobody, workers and host know only themselves and shared code. */
function mayNotImport(files, group, reason) {
  return { files, rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message: reason }] }] } }
}
const anywhere = folders => folders.map(folder => `**/${folder}/**`)
/** The host has a folder `shell` of its own. */
const inApp = folders => folders.flatMap(folder => [`@/${folder}/**`, `**/app/${folder}/**`])

const windowFolders = [
  'store',
  'entities',
  'bus',
  'shell',
  'ui',
  'editor',
  'pages',
  'calendar',
  'settings',
  'integrations',
  'mobile',
]

export default tseslint.config(
  { ignores: ['dist/**', 'phone/**', 'node_modules/**', '.cache/**'] },
  ...tseslint.configs.recommendedTypeChecked,
  ...vue.configs['flat/recommended'],
  {
    languageOptions: {
      parserOptions: {
        projectService: false,
        project: 'tsconfig.lint.json',
        extraFileExtensions: ['.vue'],
        parser: tseslint.parser,
        tsconfigRootDir: import.meta.dirname,
      },
    },
    rules: {
      '@typescript-eslint/consistent-type-imports': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
      '@typescript-eslint/restrict-template-expressions': 'off',
      '@typescript-eslint/no-empty-object-type': ['error', { allowInterfaces: 'always' }],
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/no-v-html': 'error',
    },
  },
  {
    // All of them read what strangers wrote. A pattern whose time grows with the square of the text can be made to hold
    // up everybody.
    files: ['{app,quick-capture,workers,host,bridge,backend}/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts', '**/testing/**'],
    plugins: { regexp },
    rules: {
      'regexp/no-super-linear-backtracking': 'error',
      'regexp/no-super-linear-move': ['error', { ignorePartial: false }],
    },
  },
  mayNotImport(
    ['app/shared/**'],
    // It has folders of these names of its own, and a package has one.
    [
      ...anywhere([...windowFolders, 'workers', 'host', 'bridge']),
      '!../integrations/**',
      '!../bus/**',
      '!./bus/**',
      '!entities/**',
    ],
    'Shared code imports nothing else.',
  ),
  mayNotImport(
    ['workers/**'],
    [...inApp(windowFolders), ...anywhere(['host', 'bridge'])],
    'Workers import only their own folder and app/shared.',
  ),
  mayNotImport(
    ['host/**'],
    [...inApp(windowFolders), ...anywhere(['workers'])],
    'The host imports only its own folder, the bridge and app/shared.',
  ),
  mayNotImport(
    ['backend/**'],
    [...inApp(windowFolders), ...anywhere(['workers', 'host', 'bridge'])],
    'The backend imports only its own folder and app/shared.',
  ),
  { files: ['**/*.js', '**/*.mjs'], ...tseslint.configs.disableTypeChecked },
  {
    files: ['**/*.test.ts', 'tests/**'],
    rules: { '@typescript-eslint/unbound-method': 'off', 'no-restricted-imports': 'off' },
  },
  prettier,
)
