import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vueI18n from '@intlify/unplugin-vue-i18n/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { compression } from './scripts/build/compression.ts'
import { fontSizesInRem } from './scripts/build/fontSizesInRem.ts'
import { preloads } from './scripts/build/preloads.ts'
import { runtimeConfig } from './scripts/build/runtimeConfig.ts'
import { startPage } from './scripts/build/startPage.ts'
import { startPagePerRoute } from './scripts/build/startPagePerRoute.ts'

export const root = fileURLToPath(new URL('.', import.meta.url))
const path = (relative: string) => join(root, relative)

export const alias = { '@contract': path('contract'), '@': path('client') }

/** These modules can't be in the start chunk. They wait for the first page, and that page imports the chunk. */
const firstModule = /client\/(index\.html|main\.ts)$/

/** Builds the client, for the phone apps with `--mode native`. */
export default defineConfig(({ mode }) => ({
  root: path('client'),
  resolve: { alias },
  plugins: [
    vue({ features: { optionsAPI: false } }),
    vueI18n({ include: path('client/locales/**/*.json'), dropMessageCompiler: true }),
    startPage(runtimeConfig(mode === 'native' ? 'native' : 'web')),
    fontSizesInRem(),
    preloads(),
    mode !== 'native' && [startPagePerRoute(), compression()],
  ],
  build: {
    outDir: path(mode === 'native' ? 'dist/native' : 'dist/client'),
    emptyOutDir: true,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      checks: { pluginTimings: false },
      // Put everything that the app needs to start into one file. Dozens of small ones compress and load worse.
      output: { codeSplitting: { groups: [{ name: 'start', tags: ['$initial'], test: id => !firstModule.test(id) }] } },
    },
  },
}))
