import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { Hono } from 'hono'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { serveClient } from './static'

let site = new Hono()
let folder = ''

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'ruvo-static-'))
  const files = {
    'client/index.html': '<!doctype html>', 'client/shelf/list.html': '<!doctype html><link>',
    'client/assets/app.js': 'let a', 'client/assets/app.js.gz': 'packed', 'client/sounds/rain.m4a': '0123456789',
    'client/img/winter.jpg': 'snow', 'client/logo.svg': '<svg/>', 'secret.txt': 'secret',
  }
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), text)
  }
  site = await serveClient(join(folder, 'client'), folder)
})
afterAll(() => rm(folder, { recursive: true }))

it.each([
  ['/', 200, '<!doctype html>', 'no-cache'],
  ['/book/1?x=1', 200, '<!doctype html>', 'no-cache'],
  ['/shelf', 200, '<!doctype html>', 'no-cache'],
  ['/shelf/list', 200, '<!doctype html><link>', 'no-cache'],
  ['/k/abc.def', 200, '<!doctype html>', 'no-cache'],
  ['/assets/app.js', 200, 'let a', 'public, max-age=31536000, immutable'],
  ['/img/winter.jpg', 200, 'snow', 'public, max-age=604800'],
  ['/logo.svg', 200, '<svg/>', 'public, max-age=604800'],
  ['/assets/old.js', 404, 'Not found', null],
  ['/download/ruvo.apk', 404, 'Not found', null],
  ['/download/%2e%2e%2fsecret.txt', 404, 'Not found', null],
  ['/download/other.apk', 404, 'Not found', null],
  ['/%2e%2e%2fsecret.txt', 200, '<!doctype html>', 'no-cache'],
])('responds to %s with %s %s', async (path, status, text, cacheControl) => {
  const response = await site.request(path)
  expect([response.status, await response.text(), response.headers.get('Cache-Control')]).toEqual([status, text, cacheControl])
})

it('serves the Android app if the operator has added it', async () => {
  const statusOfApp = async () => (await site.request('/download/ruvo.apk', { method: 'HEAD' })).status
  expect(await statusOfApp()).toBe(204)
  await mkdir(join(folder, 'download'))
  await writeFile(join(folder, 'download/ruvo.apk'), 'app')
  const response = await site.request('/download/ruvo.apk')
  expect([response.headers.get('Content-Length'), await response.text()]).toEqual(['3', 'app'])
  expect(await statusOfApp()).toBe(200)
})

it('responds with 304 if a file hasn’t changed', async () => {
  const { headers } = await site.request('/')
  const again = await site.request('/', { headers: { 'If-None-Match': headers.get('ETag') ?? '' } })
  expect([again.status, await again.text()]).toEqual([304, ''])
})

it('serves compressed files to browsers that support them', async () => {
  const { headers } = await site.request('/assets/app.js', { headers: { 'Accept-Encoding': 'gzip, br' } })
  expect([headers.get('Content-Encoding'), headers.get('Content-Length')]).toEqual(['gzip', '6'])
})

it.each([['bytes=2-4', '234'], ['bytes=7-', '789'], ['bytes=-2', '89'], ['bytes=5-99', '56789']])(
  'serves the range %s of a sound', async (range, text) => {
    const response = await site.request('/sounds/rain.m4a', { headers: { Range: range, 'Accept-Encoding': 'br' } })
    expect([response.status, await response.text(), response.headers.get('Content-Type')]).toEqual([206, text, 'audio/mp4'])
  })
