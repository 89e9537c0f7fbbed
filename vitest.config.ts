import vueI18n from '@intlify/unplugin-vue-i18n/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { alias } from './vite.config.ts'

export default defineConfig({
  resolve: { alias },
  plugins: [vue(), vueI18n({ include: 'client/locales/**/*.json' })],
  test: {
    restoreMocks: true,
    unstubGlobals: true,
    // On a busy machine the embedded database takes its time, and a hurried test would call that a fault.
    testTimeout: 90_000,
    hookTimeout: 120_000,
    css: { include: /tokens\.css/ }, // Other styles are left out.
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          // Tests run in Node. A file that needs a page begins with: // @vitest-environment happy-dom
          include: ['{client,contract,server,scripts}/**/*.test.ts'],
          setupFiles: 'server/testing/quickPasswords.ts',
        },
      },
      {
        extends: true,
        test: {
          name: 'roads',
          include: ['tests/**/*.road.ts'],
          globalSetup: 'tests/support/stage.ts',
          testTimeout: 300_000,
          expect: { poll: { timeout: 30_000 } }, // As patient as the browser is with a page.
        },
      },
    ],
  },
})
