/*
 * Sets the lint rules and turns the borders between folders into lint errors. Most borders are
 * path patterns for `no-restricted-imports`, while imports between features need a rule of their
 * own, because it must compare the importing file with its target. ESLint applies the entries from
 * top to bottom, and a later entry that sets the same rule for a file replaces the earlier options
 * instead of adding to them. That's why each layer of the client gets a single entry with all of
 * its patterns.
 */
import { relative, resolve } from 'node:path'
import stylistic from '@stylistic/eslint-plugin'
import type { Linter, Rule } from 'eslint'
import importX from 'eslint-plugin-import-x'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'
import { sqlNames } from './scripts/lint/sqlNames.ts'

// Imports go one way: each folder may only import from the folders after it.
const layers = ['app', 'features', 'components', 'stores', 'core', 'i18n', 'utils'] as const

// The route table doesn't use stores. Components, features and the app may import it.
const mayUseRouter = new Set<string>(['app', 'features', 'components'])

function importsFrom(folders: readonly string[], message: string) {
  return { group: folders.flatMap(folder => [`@/${folder}/**`, `**/../${folder}/**`]), message }
}

/**
 * Takes all patterns for a group of files at once, since a second `no-restricted-imports` entry
 * for the same file would replace the first.
 */
const forbid = (...patterns: object[]): Linter.RulesRecord => ({ 'no-restricted-imports': ['error', { patterns }] })

/**
 * The entry for `client/router` repeats this pattern, because the router isn't one of the layers
 * and gets nothing from `importRules`.
 */
const serverImports = { group: ['**/server/**', '@contract/requests/**', '**/contract/requests/**'], message: 'The client never imports from the server, nor the schemas that only the server runs.' }

const storeInternalsMessage = 'Use serverRecord or serverRecords instead: see client/stores/README.md.'
/** Building blocks that only client/stores may use. */
const storeInternals = [
  { group: ['optimisticSequencer', 'patchOptimistically', 'serialQueue', 'optimisticRecord'].map(name => `@/core/${name}`), message: storeInternalsMessage },
  { group: ['@/core/latest'], importNames: ['staleGuard'], message: storeInternalsMessage },
]
/**
 * With `importNames`, only this export is refused, and the rest of the module can still be
 * imported.
 */
const untypedRequests = { group: ['@/core/api'], importNames: ['apiRequest'], message: 'Use `call` from core/call.ts, which has the types of the contract.' }

/**
 * The position in `layers` decides what a layer may import. For `components` at index 2, the
 * patterns cover the server, `apiRequest`, the store internals, and the folders `app` and
 * `features`, but not the router.
 */
const importRules = layers.map((layer, index) => {
  const patterns: object[] = [serverImports, untypedRequests]
  const isAboveStores = index < layers.indexOf('stores')
  if (isAboveStores) patterns.push(...storeInternals)
  const higherLayers = layers.slice(0, index)
  // The first layer has none above it, and ESLint rejects a pattern with an empty group.
  if (higherLayers.length) patterns.push(importsFrom(higherLayers, `client/${layer} may not import from this folder.`))
  if (!mayUseRouter.has(layer)) {
    patterns.push(importsFrom(['router'], 'Only components, features and the app may import the route table.'))
  }
  // Tests in these folders are exempt, so they may import from higher layers.
  return { files: [`client/${layer}/**/*.{ts,vue}`], ignores: ['**/*.test.ts'], rules: forbid(...patterns) }
})

const featuresFolder = resolve(import.meta.dirname, 'client/features')
/**
 * Returns the first folder below `client/features`, so `client/features/shelf/list/Book.vue` gives
 * `shelf`.
 */
const featureOf = (file: string) => relative(featuresFolder, file).split('/')[0] ?? ''

/** Forbids imports between features. Shared code belongs in components, stores or utils. */
const ownFeature: Rule.RuleModule = {
  create: context => ({
    ImportDeclaration(node) {
      const path = String(node.source.value)
      // Packages are left out, since resolving `vue` like a relative path would place it inside
      // the importing feature. Scoped packages don't match either, because the `@` must be
      // followed by a slash.
      const isOwnModule = /^(@\/|\.)/.test(path)
      // Both kinds of path become absolute, so that they can be compared. `@/stores/shelf` is
      // resolved from `client`, one step above the features folder. For a relative path, the extra
      // `..` removes the file name, which leaves the folder of the importing file.
      const target = path.startsWith('@/') ? resolve(featuresFolder, '..', path.slice(2)) : resolve(context.filename, '..', path)
      // The slash at the end keeps out a neighbouring folder whose name merely begins with
      // `features`.
      const isInFeature = isOwnModule && target.startsWith(`${featuresFolder}/`)
      if (isInFeature && featureOf(target) !== featureOf(context.filename)) {
        context.report({ node, message: 'Features may not import each other. Move shared code to client/components.' })
      }
    },
  }),
}

/**
 * The presets come first, so that the project's own rules override theirs. For the same reason,
 * the entry that turns `no-console` off for some folders must stay below the one that turns it on.
 */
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
    // One import per module, in this order: packages, the contract, then our own modules.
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
  ...importRules,
  {
    files: ['client/features/**/*.{ts,vue}'],
    plugins: { ruvo: { rules: { 'own-feature': ownFeature } } },
    rules: { 'ruvo/own-feature': 'error' },
  },
  {
    files: ['client/router/**/*.ts'],
    rules: forbid(serverImports, importsFrom(['app', 'stores'], 'The route table may not use stores.')),
  },
  {
    files: ['contract/**/*.ts'],
    rules: forbid({ group: ['@/**', '**/client/**', '**/server/**', 'vue', 'pinia', 'hono'], message: 'The contract may not import from client, server or frameworks.' }),
  },
  {
    files: ['server/**/*.ts'],
    ignores: ['server/db/**', 'server/testing/**', '**/*.test.ts'], // These also query PostgreSQL's system tables.
    plugins: { ruvo: { rules: { 'sql-names': sqlNames } } },
    rules: { 'ruvo/sql-names': 'error' },
  },
  {
    files: ['server/**/*.ts'],
    rules: forbid({ group: ['@/**', '**/client/**'], message: 'The server never imports from the client.' }),
  },
)
