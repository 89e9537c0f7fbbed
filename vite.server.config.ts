import { cp } from 'node:fs/promises'
import { extname, join, resolve } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { alias, root } from './vite.config.ts'

/**
 * The server, one file for one: its folders look the same in `dist/` as in the sources,
 * so that a module finds the SQL and the books that lie beside it.
 */
export default defineConfig({
  root,
  resolve: { alias },
  plugins: [filesBesideModules()],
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

function filesBesideModules(): Plugin {
  return {
    name: 'ruvo:files-beside-modules',
    writeBundle: ({ dir = 'dist' }) => cp(join(root, 'server'), resolve(root, dir, 'server'), {
      recursive: true,
      filter: source => !['.ts', '.br'].includes(extname(source)), // Neither sources nor what tests open.
    }),
  }
}
