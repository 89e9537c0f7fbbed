// Renders logo.svg as app icons in a browser: node icons.mjs
// Needs playwright-core. To choose the browser, set CHROMIUM to its path.
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'

const publicFolder = new URL('../../client/public/', import.meta.url)
const phoneFolder = new URL('icons/', import.meta.url)
const logo = readFileSync(new URL('logo.svg', publicFolder), 'utf8')

// Phones may crop a maskable icon to a circle of 80 % of its width, so shrink the star and the book to fit into it.
const maskableLogo = logo.replace(
  '<g stroke-width',
  '<g transform="translate(256 256) scale(.76) translate(-256 -252)" stroke-width',
)

const icons = [
  { file: new URL('apple-touch-icon.png', publicFolder), size: 180, cornerRadius: 0, svg: logo }, // iOS rounds the corners
  { file: new URL('icon-512.png', phoneFolder), size: 512, cornerRadius: 0.22, svg: logo },
  { file: new URL('maskable-512.png', phoneFolder), size: 512, cornerRadius: 0, svg: maskableLogo },
]
const faviconSizes = [16, 32, 48]

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
const page = await browser.newPage()

// Returns a picture as a PNG file. `cornerRadius` is a share of its size.
async function renderPng(svg, size, cornerRadius) {
  const dataUrl = await page.evaluate(
    async ({ svg, size, cornerRadius }) => {
      const image = new Image()
      image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
      await image.decode()
      const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
      const ctx = canvas.getContext('2d')
      ctx.roundRect(0, 0, size, size, cornerRadius * size)
      ctx.clip()
      ctx.drawImage(image, 0, 0, size, size)
      return canvas.toDataURL('image/png')
    },
    { svg, size, cornerRadius },
  )
  return Buffer.from(dataUrl.split(',')[1], 'base64')
}

// An .ico file has a header of 6 bytes, an entry of 16 bytes for each picture, and then the pictures as PNG files.
function createIco(pictures) {
  const header = Buffer.alloc(6 + 16 * pictures.length)
  header.writeUInt16LE(1, 2) // The type of the file: icons
  header.writeUInt16LE(pictures.length, 4)
  let dataOffset = header.length
  for (const [index, { size, data }] of pictures.entries()) {
    const entry = 6 + 16 * index
    header.writeUInt8(size, entry) // Width
    header.writeUInt8(size, entry + 1) // Height
    header.writeUInt16LE(1, entry + 4) // Colour planes
    header.writeUInt16LE(32, entry + 6) // Bits per pixel
    header.writeUInt32LE(data.length, entry + 8)
    header.writeUInt32LE(dataOffset, entry + 12)
    dataOffset += data.length
  }
  return Buffer.concat([header, ...pictures.map(({ data }) => data)])
}

for (const { file, svg, size, cornerRadius } of icons) writeFileSync(file, await renderPng(svg, size, cornerRadius))
const faviconPictures = []
for (const size of faviconSizes) faviconPictures.push({ size, data: await renderPng(logo, size, 0.22) })
writeFileSync(new URL('favicon.ico', publicFolder), createIco(faviconPictures))
await browser.close()
