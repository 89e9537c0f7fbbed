import vueI18n from '@intlify/unplugin-vue-i18n/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { alias } from './vite.config.ts'

/** They set the time zone, stand in for a part of Node or compare what it makes: each needs a process of its own. */
const ownProcess = [
  'client/app/plugins/live.test.ts',
  'client/components/book/coverPicker.test.ts',
  'client/components/share/engine/files.test.ts',
  'client/core/api.test.ts',
  'client/utils/reading/sessionDays.test.ts',
  'server/db/folderLock.test.ts',
]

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
          name: 'client',
          // Tests run in Node. A file that needs a page begins with: // @vitest-environment happy-dom
          include: ['{client,contract}/**/*.test.ts'],
          exclude: ownProcess,
          pool: 'vmThreads', // A page in a fresh process takes four times the work.
        },
      },
      { extends: true, test: { name: 'apart', include: ownProcess } },
      {
        extends: true,
        test: {
          name: 'server',
          include: ['{server,scripts}/**/*.test.ts'],
          exclude: ownProcess,
          setupFiles: 'server/testing/quickPasswords.ts',
          isolate: false, // The server is loaded once for many files; `useServer` leaves nothing behind.
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['tests/**/*.e2e.ts'],
          globalSetup: 'tests/support/globalSetup.ts',
          testTimeout: 300_000,
          expect: { poll: { timeout: 30_000 } }, // As patient as the browser is with a page.
        },
      },
    ],
  },
})
