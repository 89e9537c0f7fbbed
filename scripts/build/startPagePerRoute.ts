import { readFile, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Plugin, Rolldown } from 'vite'

/** Matches routes without parameters, such as `page('/home', () => import('@/features/home/HomePage.vue'), ...)`. */
const route = /page\(\s*'(\/[^':]+)',\s*\(\) => import\('@\/([^']+)'\)/g

/** Writes a copy of index.html for each route, such as `home.html` for `/home`, that preloads the code of its page. */
export function startPagePerRoute(): Plugin {
  let root = ''
  return {
    name: 'ruvo:page-copies',
    apply: 'build',
    enforce: 'post',
    configResolved(config) { root = config.root },
    async generateBundle(_options, bundle) {
      const start = bundle['index.html']
      if (start?.type !== 'asset') return
      for (const [path, file] of await pages(join(root, 'router/routes'))) {
        const links = codeOf(join(root, file), bundle).map(preload).join('')
        const source = `${start.source}`.replace('</head>', () => `${links}</head>`)
        if (links) this.emitFile({ type: 'asset', fileName: `${path.slice(1)}.html`, source })
      }
    },
  }
}

async function pages(folder: string): Promise<[path: string, file: string][]> {
  const tables = await Promise.all((await readdir(folder)).map(name => readFile(join(folder, name), 'utf8')))
  return tables.flatMap(table => [...table.matchAll(route)].map(([, path = '', file = '']): [string, string] => [path, file]))
}

/** Returns the files that a page needs besides those that every start needs. */
function codeOf(page: string, bundle: Rolldown.OutputBundle): string[] {
  const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
  const withImports = (found: Rolldown.OutputChunk | undefined, seen = new Set<Rolldown.OutputChunk>()) => {
    if (!found || seen.has(found)) return seen
    seen.add(found)
    found.imports.forEach(name => withImports(chunks.find(chunk => chunk.fileName === name), seen))
    return seen
  }
  const started = withImports(chunks.find(chunk => chunk.isEntry))
  return [...withImports(chunks.find(chunk => chunk.facadeModuleId === page))]
    .filter(chunk => !started.has(chunk))
    .flatMap(chunk => [chunk.fileName, ...chunk.viteMetadata?.importedCss ?? []])
}

const preload = (file: string) => file.endsWith('.css')
  ? `<link rel="preload" as="style" crossorigin href="/${file}">`
  : `<link rel="modulepreload" crossorigin href="/${file}">`
