import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type Context } from 'hono'

/** Folders of files, and the logo. Names below assets/ hold a hash; the rest seldom changes, and is wanted offline. */
const cacheControl: Record<string, string> = {
  assets: 'public, max-age=31536000, immutable',
  img: 'public, max-age=604800',
  sounds: 'public, max-age=604800',
  'logo.svg': 'public, max-age=604800',
}

// The Android app is there only when the operator put it into the data folder.
const androidApp = '/download/ruvo.apk'

/** Hands out the built client. A path that is no file is a page of the client, but for those in a folder of files. */
export async function serveClient(root: string, dataDir: string): Promise<Hono> {
  // No two builds have the same start page: its hash tells them apart.
  const buildETag = `W/"${createHash('sha1').update(await readFile(join(root, 'index.html'))).digest('base64url')}"`
  const setCacheHeaders = (http: Context) => {
    http.header('Cache-Control', cacheControl[http.req.path.split('/')[1] ?? ''] ?? 'no-cache')
    http.header('ETag', buildETag)
  }
  const serveFiles = (source: { path?: string, rewriteRequestPath?: (path: string) => string }) => serveStatic({
    root,
    precompressed: true,
    onFound: (file, http) => {
      setCacheHeaders(http)
      if (file.endsWith('.m4a')) http.header('Content-Type', 'audio/mp4') // The package doesn't know it.
    },
    ...source,
  })

  return new Hono()
    .get(androidApp, serveStatic({
      path: join(dataDir, androidApp),
      onFound: (_, http) => http.header('Content-Type', 'application/vnd.android.package-archive'),
    }))
    // Whoever only asks whether it is there gets no error: browsers would note one on the very first page.
    .get('/download/*', http => http.req.method === 'HEAD' ? http.body(null, 204) : http.text('Not found', 404))
    .get('*', async (http, next) => {
      if (!http.req.header('If-None-Match')?.includes(buildETag)) return next()
      setCacheHeaders(http)
      return http.body(null, 304)
    })
    .get('*', serveFiles({}))
    .get(`/:folder{${Object.keys(cacheControl).join('|')}}/*`, http => http.text('Not found', 404))
    // Many pages have a start page of their own, which brings their code along.
    .get('*', serveFiles({ rewriteRequestPath: path => `${path}.html` }))
    .get('*', serveFiles({ path: 'index.html' }))
}
