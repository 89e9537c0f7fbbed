import vueI18n from '@intlify/unplugin-vue-i18n/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { alias } from './vite.config.ts'

/** Tests that need their own process, since they set the time zone, replace parts of Node.js or compare its objects. */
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
    // The embedded database can be slow on a busy machine.
    testTimeout: 90_000,
    hookTimeout: 120_000,
    css: { include: /tokens\.css/ }, // Tests ignore all other styles.
    projects: [
      {
        extends: true,
        test: {
          name: 'client',
          // Tests run in Node.js. A file that needs a DOM begins with: // @vitest-environment happy-dom
          include: ['{client,contract}/**/*.test.ts'],
          exclude: ownProcess,
          pool: 'vmThreads', // Creating a DOM in a new process takes four times as long.
        },
      },
      { extends: true, test: { name: 'isolated', include: ownProcess } },
      {
        extends: true,
        test: {
          name: 'server',
          include: ['{server,scripts}/**/*.test.ts'],
          exclude: ownProcess,
          setupFiles: 'server/testing/quickPasswords.ts',
          isolate: false, // Many files share one loaded server. `useServer` cleans up after each.
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['tests/**/*.e2e.ts'],
          globalSetup: 'tests/support/globalSetup.ts',
          testTimeout: 300_000,
          expect: { poll: { timeout: 30_000 } }, // The same as the timeout of page actions.
        },
      },
    ],
  },
})
