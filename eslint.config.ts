import { relative, resolve } from 'node:path'
import stylistic from '@stylistic/eslint-plugin'
import type { Linter, Rule } from 'eslint'
import importX from 'eslint-plugin-import-x'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'
import { sqlNames } from './scripts/lint/sqlNames.ts'

// Imports run one way, from the first room to the last. A folder may use what stands after it.
const rooms = ['app', 'features', 'components', 'stores', 'core', 'i18n', 'utils'] as const

// The route table knows no store and serves everything from the components upwards.
const mayUseRouter = new Set<string>(['app', 'features', 'components'])

function forbidden(folders: readonly string[], why: string) {
  return { group: folders.flatMap(folder => [`@/${folder}/**`, `**/../${folder}/**`]), message: why }
}

const refuse = (...patterns: object[]): Linter.RulesRecord => ({ 'no-restricted-imports': ['error', { patterns }] })

const noServer = { group: ['**/server/**', '@contract/requests/**', '**/contract/requests/**'], message: 'The client never imports from the server, nor the schemas that only the server runs.' }

/** What the functions of client/stores are made of. */
const insides = 'Keep what the server knows with serverRecord and serverRecords: client/stores/README.md.'
const onlyInStores = [
  { group: ['optimisticSequencer', 'patchOptimistically', 'serialQueue', 'optimisticRecord'].map(name => `@/core/${name}`), message: insides },
  { group: ['@/core/latest'], importNames: ['staleGuard'], message: insides },
]
const untyped = { group: ['@/core/api'], importNames: ['apiRequest'], message: 'Take `call` of core/call.ts: it knows the types of the contract.' }

const directions = rooms.map((room, index) => ({
  files: [`client/${room}/**/*.{ts,vue}`],
  ignores: ['**/*.test.ts'],
  rules: refuse(
    noServer,
    untyped,
    ...(index < rooms.indexOf('stores') ? onlyInStores : []),
    ...(index > 0 ? [forbidden(rooms.slice(0, index), `client/${room} stands below this folder.`)] : []),
    ...(mayUseRouter.has(room) ? [] : [forbidden(['router'], 'The route table may be used from the components upwards.')]),
  ),
}))

const features = resolve(import.meta.dirname, 'client/features')
const featureOf = (file: string) => relative(features, file).split('/')[0] ?? ''

/** Two features that need the same thing find it among the components, the stores or the utils. */
const ownFeature: Rule.RuleModule = {
  create: context => ({
    ImportDeclaration(node) {
      const path = String(node.source.value)
      const target = path.startsWith('@/') ? resolve(features, '..', path.slice(2)) : resolve(context.filename, '..', path)
      if (!/^[@.]/.test(path) || !target.startsWith(`${features}/`)) return
      if (featureOf(target) !== featureOf(context.filename)) {
        context.report({ node, message: 'A feature imports no other feature: what both need belongs in client/components.' })
      }
    },
  }),
}

export default ts.config(
  { ignores: ['dist/', 'data*/', 'node_modules/', 'shots/', 'art/', 'client/public/', 'android/', 'ios/'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  stylistic.configs.customize({ indent: 2, quotes: 'single', semi: false, braceStyle: '1tbs', arrowParens: false }),
  {
    languageOptions: { globals: { ...globals.browser, ...globals.node } },
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/consistent-type-imports': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@stylistic/max-len': ['error', { code: 120, ignoreStrings: true, ignoreTemplateLiterals: true, ignoreUrls: true, ignoreRegExpLiterals: true, ignorePattern: '^import |<path|<svg' }],
      '@stylistic/max-statements-per-line': 'off',
      '@stylistic/arrow-parens': ['error', 'as-needed'],
      '@stylistic/list-style': 'off',
      '@stylistic/multiline-ternary': 'off',
      '@stylistic/quote-props': ['error', 'as-needed'],
      'vue/multi-word-component-names': 'off',
      'vue/max-attributes-per-line': ['error', { singleline: 4, multiline: 1 }],
      'vue/singleline-html-element-content-newline': 'off',
      'vue/html-self-closing': ['error', { html: { void: 'never', normal: 'always', component: 'always' } }],
      'vue/require-default-prop': 'off',
      'vue/no-v-html': 'error',
      'no-console': ['error', { allow: ['warn', 'error'] }],
    },
  },
  {
    // One import for each module: packages, then what both sides share, then our own from afar to near.
    plugins: { 'import-x': importX },
    rules: {
      'import-x/no-duplicates': ['error', { 'prefer-inline': true }],
      'import-x/order': ['error', {
        groups: ['builtin', 'external', 'internal', 'parent', 'sibling', 'index'],
        pathGroups: [{ pattern: '@contract/**', group: 'internal', position: 'before' }, { pattern: '@/**', group: 'internal' }],
        pathGroupsExcludedImportTypes: ['builtin'],
        distinctGroup: false,
        alphabetize: { order: 'asc', caseInsensitive: true },
        'newlines-between': 'never',
      }],
    },
  },
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  { files: ['client/locales/**', 'scripts/**', 'server/**', 'tests/**'], rules: { 'no-console': 'off' } },
  ...directions,
  {
    files: ['client/features/**/*.{ts,vue}'],
    plugins: { ruvo: { rules: { 'own-feature': ownFeature } } },
    rules: { 'ruvo/own-feature': 'error' },
  },
  {
    files: ['client/router/**/*.ts'],
    rules: refuse(noServer, forbidden(['app', 'stores'], 'The route table knows no store.')),
  },
  {
    files: ['contract/**/*.ts'],
    rules: refuse({ group: ['@/**', '**/client/**', '**/server/**', 'vue', 'pinia', 'hono'], message: 'The contract leans on nobody.' }),
  },
  {
    files: ['server/**/*.ts'],
    ignores: ['server/db/**', 'server/testing/**', '**/*.test.ts'], // These look into the database's own tables, too.
    plugins: { ruvo: { rules: { 'sql-names': sqlNames } } },
    rules: { 'ruvo/sql-names': 'error' },
  },
  {
    files: ['server/**/*.ts'],
    rules: refuse({ group: ['@/**', '**/client/**'], message: 'The server never imports from the client.' }),
  },
)
