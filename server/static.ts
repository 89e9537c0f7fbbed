import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type Context, type MiddlewareHandler } from 'hono'

/** Cache rules by folder or file. Names in assets/ contain a hash; the other files rarely change. */
const cacheControl: Record<string, string> = {
  assets: 'public, max-age=31536000, immutable',
  img: 'public, max-age=604800',
  sounds: 'public, max-age=604800',
  'logo.svg': 'public, max-age=604800',
}

// The Android app only exists if the operator has put it into the data folder.
const androidApp = '/download/ruvo.apk'

const notFound = (http: Context) => http.text('Not found', 404)

function serveAndroidApp(dataDir: string): Hono {
  return new Hono()
    .get(androidApp, serveStatic({
      path: join(dataDir, androidApp),
      onFound: (_, http) => http.header('Content-Type', 'application/vnd.android.package-archive'),
    }))
    // The client checks with HEAD whether the app exists. A 404 would show up as an error in the browser's console.
    .get('/download/*', http => http.req.method === 'HEAD' ? http.body(null, 204) : notFound(http))
}

/** Serves the built client. Unknown paths return its start page, except in the folders above. */
export async function serveClient(root: string, dataDir: string): Promise<Hono> {
  // The start page differs in every build, so its hash identifies the build.
  const startPage = await readFile(join(root, 'index.html'))
  const buildETag = `W/"${createHash('sha1').update(startPage).digest('base64url')}"`
  const setCacheHeaders = (http: Context) => {
    const [, folderOrFile = ''] = http.req.path.split('/')
    http.header('Cache-Control', cacheControl[folderOrFile] ?? 'no-cache')
    http.header('ETag', buildETag)
  }
  const serveFiles = (source: { path?: string, rewriteRequestPath?: (path: string) => string }) => serveStatic({
    root,
    precompressed: true,
    onFound: (file, http) => {
      setCacheHeaders(http)
      if (file.endsWith('.m4a')) http.header('Content-Type', 'audio/mp4') // The package doesn't know this type.
    },
    ...source,
  })

  const answerNotModified: MiddlewareHandler = async (http, next) => {
    if (!http.req.header('If-None-Match')?.includes(buildETag)) return next()
    setCacheHeaders(http)
    return http.body(null, 304)
  }
  const anyFileInCachedFolders = `/:folder{${Object.keys(cacheControl).join('|')}}/*`

  return new Hono()
    .route('/', serveAndroidApp(dataDir))
    .get('*', answerNotModified)
    .get('*', serveFiles({}))
    .get(anyFileInCachedFolders, notFound)
    // Many pages have their own HTML file, which preloads their code.
    .get('*', serveFiles({ rewriteRequestPath: path => `${path}.html` }))
    .get('*', serveFiles({ path: 'index.html' }))
}
