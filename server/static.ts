import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { readFile, readdir, stat } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'
import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import type { Context } from 'hono'

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.ogg': 'audio/ogg',
  '.wav': 'audio/wav',
}
const compressible = new Set(['.html', '.js', '.css', '.json', '.webmanifest', '.map', '.svg', '.txt', '.wasm'])

const brotli = promisify(brotliCompress)
const gzipped = promisify(gzip)

// The Android app is there only when the operator put it into the data folder.
const androidApp = '/download/ruvo.apk'

/** Hands out the built client. A path that is no file is a page of the client, but for those in a folder of files. */
export async function clientFiles(folder: string, dataDir: string) {
  const files = new Set((await readdir(folder, { recursive: true, withFileTypes: true }))
    .filter(entry => entry.isFile())
    .map(entry => `/${join(entry.parentPath, entry.name).slice(join(folder, sep).length).split(sep).join('/')}`))
  const fileFolders = new Set([...files].filter(file => !file.endsWith('.html')).map(file => file.split('/')[1])
    .filter(name => name && !files.has(`/${name}`)))
  const compressed = new Map<string, Promise<Buffer>>()

  async function load(path: string, encoding: string | undefined): Promise<Buffer> {
    const read = () => readFile(join(folder, path))
    if (!encoding) return read()
    // Each file is compressed once, when it is first asked for.
    const key = `${encoding} ${path}`
    const ready = compressed.get(key) ?? read().then(content => encoding === 'br'
      ? brotli(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } })
      : gzipped(content))
    compressed.set(key, ready)
    return ready
  }

  return async (http: Context): Promise<Response> => {
    if (!['GET', 'HEAD'].includes(http.req.method)) return http.notFound()
    const path = decoded(http.req.path)
    if (path.startsWith('/download/')) return download(http, path, join(dataDir, androidApp))
    const isFile = files.has(path) && path !== '/index.html'
    if (!isFile && fileFolders.has(path.split('/')[1])) return http.text('Not found', 404)
    // Many pages have a start page of their own, which brings their code along.
    const startPage = files.has(`${path}.html`) ? `${path}.html` : '/index.html'
    return answer(http, isFile ? path : startPage, load)
  }
}

async function download(http: Context, path: string, file: string): Promise<Response> {
  const app = path === androidApp ? await stat(file).catch(() => null) : null
  // Whoever only asks whether it is there gets no error: browsers would note one on the very first page.
  if (!app) return http.req.method === 'HEAD' ? http.body(null, 204) : new Response('Not found', { status: 404 })
  const content = http.req.method === 'HEAD' ? null : Readable.toWeb(createReadStream(file)) as ReadableStream
  return new Response(content, {
    headers: { 'Content-Type': 'application/vnd.android.package-archive', 'Content-Length': String(app.size) },
  })
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}

/** The build puts a hash into the names below assets/. Pictures and sounds seldom change, and are wanted offline. */
function cachingOf(path: string): string {
  if (path.startsWith('/assets/')) return 'public, max-age=31536000, immutable'
  return /^\/(img|sounds)\//.test(path) ? 'public, max-age=604800' : 'no-cache'
}

async function answer(
  http: Context, path: string, load: (path: string, encoding: string | undefined) => Promise<Buffer>,
): Promise<Response> {
  const ending = extname(path)
  const accepted = http.req.header('Accept-Encoding') ?? ''
  const encoding = compressible.has(ending) ? ['br', 'gzip'].find(name => accepted.includes(name)) : undefined
  const content = await load(path, encoding)

  const tag = `"${createHash('sha1').update(content).digest('base64url')}"`
  http.header('Cache-Control', cachingOf(path))
  http.header('ETag', tag)
  if (compressible.has(ending)) http.header('Vary', 'Accept-Encoding')
  if (http.req.header('If-None-Match')?.includes(tag)) return http.body(null, 304)

  http.header('Content-Type', types[ending] ?? 'application/octet-stream')
  if (encoding) http.header('Content-Encoding', encoding)
  return part(http, content, encoding !== undefined)
}

/** Some browsers play a sound only when they may ask for it in parts. */
function part(http: Context, content: Buffer, isCompressed: boolean): Response {
  const whole = new Uint8Array(content)
  if (isCompressed) return http.body(whole)
  http.header('Accept-Ranges', 'bytes')
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(http.req.header('Range') ?? '') ?? []
  if (!from && !to) return http.body(whole)

  const start = from ? Number(from) : Math.max(0, content.length - Number(to))
  const end = from && to ? Math.min(Number(to), content.length - 1) : content.length - 1
  if (start > end) {
    http.header('Content-Range', `bytes */${content.length}`)
    return http.body(null, 416)
  }
  http.header('Content-Range', `bytes ${start}-${end}/${content.length}`)
  return http.body(whole.subarray(start, end + 1), 206)
}
