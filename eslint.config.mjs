import eslint from '@eslint/js';
import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

/** A folder imports from those before it; the last ones are features. */
const LAYERS = ['core', 'shared', 'referential', 'data', 'app'];
const FEATURES = ['vessel', 'trip', 'observation', 'extraction', 'admin', 'devpages'];
const FOLDERS = [...LAYERS, ...FEATURES];

/** Constants and types that import nothing but functions: free to all. */
const FREE = [
  'referential/model/model-constants',
  'referential/model/referential-error-codes',
  'referential/model/referential-filter',
  'shared/fields/form-field-definition',
  'shared/fields/autocomplete-field-config',
  'trip/model/trip-config',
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
              regex: `^@(?!(${FREE.join('|')})$)(${forbidden.join('|')})/`,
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

const REFERENTIAL_FEATURES = ['src/referential/pages/**/*.ts', 'src/referential/program/**/*.ts'];

export default tseslint.config(
  { ignores: ['dist/', 'out/', '.angular/', 'test-results/', 'playwright-report/', 'data/'] },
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
      '@angular-eslint/prefer-on-push-component-change-detection': 'error',
      // Constructor arguments are what a subclass chooses; services come through inject().
      '@angular-eslint/prefer-inject': 'off',
    },
  },
  {
    files: ['**/*.html'],
    extends: [...angular.configs.templateRecommended, ...angular.configs.templateAccessibility],
  },
  ...LAYERS.map((folder, index) =>
    mayImport(
      LAYERS.slice(0, index + 1),
      [`src/${folder}/**/*.ts`],
      folder === 'referential' ? REFERENTIAL_FEATURES : [],
    ),
  ),
  mayImport(LAYERS, REFERENTIAL_FEATURES),
  ...FEATURES.map((folder) => mayImport([...LAYERS, ...FEATURES], [`src/${folder}/**/*.ts`])),
  {
    files: ['peer/**/*.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '(^@|\\.\\./src/)(?!referential/model/model-constants)',
              message:
                'The development peer shares the model constants with the application, nothing else.',
            },
          ],
        },
      ],
    },
  },
);
