/*
 * Sets the lint rules for the application, its templates and the development peer, and enforces
 * the order of folders. From FOLDERS, one entry per folder is generated through mayImport(),
 * allowing the folder itself and those before it. The reference data pages are left out of their
 * folder's entry and get a wider one, up to "app". The peer has its own restriction, which lets
 * through only paths that begin with the model constants.
 */
import eslint from '@eslint/js';
import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

/** A folder imports from those before it; later ones are reached by `import()`. */
const FOLDERS = [
  'core',
  'shared',
  'referential',
  'data',
  'app',
  'vessel',
  'trip',
  'observation',
  'extraction',
  'admin',
  'devpages',
];

function mayImport(folders, files, ignores = []) {
  const forbidden = FOLDERS.filter((folder) => !folders.includes(folder));
  return {
    files,
    ignores,
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: `^@(${forbidden.join('|')})/`,
              message:
                'This folder may not import from there: see the order of folders in the README.',
            },
            {
              regex: `^(\\.\\./)+(${FOLDERS.join('|')})/`,
              message: 'Import from another folder by its name: @core/…, @shared/…',
            },
          ],
        },
      ],
    },
  };
}

/** Pages of reference data: the first features, since they use the fields of collected data. */
const REFERENTIAL_FEATURES = ['src/referential/pages/**/*.ts', 'src/referential/program/**/*.ts'];

/**
 * When several entries set the same rule for a file, the last one replaces the options of the
 * others; they are not merged. Another entry with no-restricted-imports for files in src would
 * therefore switch off the order of folders there. The first entry holds nothing but ignores,
 * which makes them apply to all others.
 */
export default tseslint.config(
  {
    ignores: [
      'android/',
      'dist/',
      'out/',
      '.angular/',
      'test-results/',
      'playwright-report/',
      'data/',
    ],
  },
  {
    files: ['**/*.ts'],
    extends: [eslint.configs.recommended, ...tseslint.configs.recommended],
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true },
      ],
      'no-console': 'off',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  {
    files: ['src/**/*.ts'],
    extends: [...angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: {
      // Public names of fields, outputs and pages are fixed: "mat-…" fields, "dayKeyup.enter", pages without suffix.
      '@angular-eslint/component-selector': 'off',
      '@angular-eslint/directive-selector': 'off',
      '@angular-eslint/no-output-native': 'off',
      '@angular-eslint/no-output-on-prefix': 'off',
      '@angular-eslint/no-output-rename': 'off',
      '@angular-eslint/no-input-rename': 'off',
      '@angular-eslint/prefer-on-push-component-change-detection': [
        'error',
        { allowExplicitOnPush: false },
      ],
      // Constructor arguments are what a subclass chooses; services come through inject().
      '@angular-eslint/prefer-inject': 'off',
    },
  },
  {
    files: ['**/*.html'],
    extends: [...angular.configs.templateRecommended, ...angular.configs.templateAccessibility],
  },
  ...FOLDERS.map((folder, index) =>
    mayImport(
      FOLDERS.slice(0, index + 1),
      [`src/${folder}/**/*.ts`],
      folder === 'referential' ? REFERENTIAL_FEATURES : [],
    ),
  ),
  mayImport(FOLDERS.slice(0, FOLDERS.indexOf('app') + 1), REFERENTIAL_FEATURES),
  {
    files: ['peer/**/*.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '(^@|\\.\\./src/)(?!core/model/model-constants)',
              message:
                'The development peer shares the model constants with the application, nothing else.',
            },
          ],
        },
      ],
    },
  },
);
