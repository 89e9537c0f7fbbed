import { readFile, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Plugin, Rolldown } from 'vite'

/** Matches routes without parameters, such as `page('/home', () => import('@/features/home/HomePage.vue'), ...)`. */
const routePattern = /page\(\s*'(\/[^':]+)',\s*\(\) => import\('@\/([^']+)'\)/g

/** Writes a copy of index.html for each route, such as `home.html` for `/home`, that preloads the code of its page. */
export function startPagePerRoute(): Plugin {
  let root = ''
  return {
    name: 'ruvo:page-copies',
    apply: 'build',
    enforce: 'post',
    configResolved(config) { root = config.root },
    async generateBundle(_options, bundle) {
      const startPage = bundle['index.html']
      if (startPage?.type !== 'asset') return
      for (const { path, component } of await findRoutes(join(root, 'router/routes'))) {
        const preloadLinks = filesOnlyForPage(join(root, component), bundle).map(preloadLink).join('')
        const source = `${startPage.source}`.replace('</head>', () => `${preloadLinks}</head>`)
        if (preloadLinks) this.emitFile({ type: 'asset', fileName: `${path.slice(1)}.html`, source })
      }
    },
  }
}

async function findRoutes(folder: string): Promise<{ path: string, component: string }[]> {
  const modules = await Promise.all((await readdir(folder)).map(name => readFile(join(folder, name), 'utf8')))
  return modules.flatMap(code => [...code.matchAll(routePattern)])
    .map(([, path = '', component = '']) => ({ path, component }))
}

/** Returns the files that a page needs in addition to those that the app always loads. */
function filesOnlyForPage(component: string, bundle: Rolldown.OutputBundle): string[] {
  const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
  const startChunks = withImports(chunks.find(chunk => chunk.isEntry), chunks)
  const pageChunks = withImports(chunks.find(chunk => chunk.facadeModuleId === component), chunks)
  return [...pageChunks]
    .filter(chunk => !startChunks.has(chunk))
    .flatMap(chunk => [chunk.fileName, ...chunk.viteMetadata?.importedCss ?? []])
}

/** Returns a chunk and all chunks that it imports, directly or through others. */
function withImports(
  chunk: Rolldown.OutputChunk | undefined, allChunks: Rolldown.OutputChunk[], visited = new Set<Rolldown.OutputChunk>(),
) {
  if (!chunk || visited.has(chunk)) return visited
  visited.add(chunk)
  for (const fileName of chunk.imports) {
    withImports(allChunks.find(imported => imported.fileName === fileName), allChunks, visited)
  }
  return visited
}

const preloadLink = (file: string) => file.endsWith('.css')
  ? `<link rel="preload" as="style" crossorigin href="/${file}">`
  : `<link rel="modulepreload" crossorigin href="/${file}">`
