// Renders logo.svg as app icons in a browser: node icons.mjs
// Needs playwright-core. To choose the browser, set CHROMIUM to its path.
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'

const site = new URL('../../client/public/', import.meta.url)
const phone = new URL('icons/', import.meta.url)
const svg = readFileSync(new URL('logo.svg', site), 'utf8')

// Phones may crop a maskable icon to a circle of 80 % of its width, so shrink the star and the book to fit into it.
const maskable = svg.replace(
  '<g stroke-width',
  '<g transform="translate(256 256) scale(.76) translate(-256 -252)" stroke-width',
)

const icons = [
  { file: new URL('apple-touch-icon.png', site), size: 180, corner: 0, svg }, // iOS rounds the corners
  { file: new URL('icon-512.png', phone), size: 512, corner: 0.22, svg },
  { file: new URL('maskable-512.png', phone), size: 512, corner: 0, svg: maskable },
]
const faviconSizes = [16, 32, 48]

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
const page = await browser.newPage()

async function png(text, size, corner) {
  const url = await page.evaluate(
    async ({ text, size, corner }) => {
      const image = new Image()
      image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}`
      await image.decode()
      const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
      const ctx = canvas.getContext('2d')
      ctx.roundRect(0, 0, size, size, corner * size)
      ctx.clip()
      ctx.drawImage(image, 0, 0, size, size)
      return canvas.toDataURL('image/png')
    },
    { text, size, corner },
  )
  return Buffer.from(url.split(',')[1], 'base64')
}

// An .ico file has a header of 6 bytes, an entry of 16 bytes for each picture, and then the pictures as PNG files.
function ico(pictures) {
  const head = Buffer.alloc(6 + 16 * pictures.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(pictures.length, 4)
  let offset = head.length
  pictures.forEach(({ size, data }, i) => {
    const at = 6 + 16 * i
    head.writeUInt8(size, at)
    head.writeUInt8(size, at + 1)
    head.writeUInt16LE(1, at + 4)
    head.writeUInt16LE(32, at + 6)
    head.writeUInt32LE(data.length, at + 8)
    head.writeUInt32LE(offset, at + 12)
    offset += data.length
  })
  return Buffer.concat([head, ...pictures.map(p => p.data)])
}

for (const icon of icons) writeFileSync(icon.file, await png(icon.svg, icon.size, icon.corner))
const small = []
for (const size of faviconSizes) small.push({ size, data: await png(svg, size, 0.22) })
writeFileSync(new URL('favicon.ico', site), ico(small))
await browser.close()
