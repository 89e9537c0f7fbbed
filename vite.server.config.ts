import { cp } from 'node:fs/promises'
import { extname, join, resolve } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { alias, root } from './vite.config.ts'

/**
 * Builds the server without bundling, so that `dist/` has the same folders as the sources and modules find the SQL and
 * data files beside them.
 */
export default defineConfig({
  root,
  resolve: { alias },
  plugins: [copyDataFiles()],
  publicDir: false,
  build: {
    ssr: 'server/main.ts',
    outDir: 'dist',
    emptyOutDir: false,
    target: 'node20',
    sourcemap: true,
    rolldownOptions: {
      checks: { pluginTimings: false },
      output: { preserveModules: true, preserveModulesRoot: root, entryFileNames: '[name].js' },
    },
  },
})

/** Copies the SQL and data files of the server. */
function copyDataFiles(): Plugin {
  return {
    name: 'ruvo:data-files',
    writeBundle: ({ dir = 'dist' }) => cp(join(root, 'server'), resolve(root, dir, 'server'), {
      recursive: true,
      filter: source => !['.ts', '.br'].includes(extname(source)), // Leave out sources and test data.
    }),
  }
}
