import { roundedRectPath, svgToImage, type Context } from './canvas'
import { displayFont, loadFonts } from './fonts'
import { creamText } from './themes'

export const logoUrl = `${import.meta.env.BASE_URL}logo.svg`

let logo: Promise<HTMLImageElement> | undefined

/** Loads the logo once. After a failure, the next image tries again. */
function loadLogo(): Promise<HTMLImageElement> {
  logo ??= fetchLogo().catch((error: unknown) => {
    logo = undefined
    throw error
  })
  return logo
}

async function fetchLogo() {
  const response = await fetch(logoUrl)
  if (!response.ok) throw new Error(`The logo can't be fetched: ${response.status}`)
  return svgToImage(await response.text())
}

/** Draws the logo. The radius of its corners is relative to its size. */
export async function drawLogo(ctx: Context, x: number, y: number, side: number, corner = 0.22) {
  const image = await loadLogo()
  ctx.save()
  roundedRectPath(ctx, x, y, side, side, corner * side)
  ctx.clip()
  ctx.drawImage(image, x, y, side, side)
  ctx.restore()
}

/** Draws the logo with the wordmark to its right. */
export async function drawLogoMark(ctx: Context, x: number, y: number, size: number, colour: string = creamText) {
  await drawLogo(ctx, x, y, size)
  await loadFonts([displayFont(size)])
  writeWordmark(ctx, x + 1.25 * size, y + 0.52 * size, Math.round(1.05 * size), colour)
}

/** Draws the logo of a share card, with the wordmark to its right. The fonts must have loaded. */
export async function drawCardLogo(ctx: Context, x: number, y: number, side: number, colour: string, wordmark = true) {
  await drawLogo(ctx, x, y, side, 0.21)
  if (!wordmark) return
  ctx.textAlign = 'left'
  writeWordmark(ctx, x + cardWordmark.offset * side, y + 0.52 * side, cardWordmark.size(side), colour)
}

export const cardWordmark = { text: 'Ruvo', offset: 1.29, size: (side: number) => Math.round(1.08 * side) }

function writeWordmark(ctx: Context, x: number, y: number, size: number, colour: string) {
  ctx.font = displayFont(size)
  ctx.fillStyle = colour
  ctx.textBaseline = 'middle'
  ctx.fillText(cardWordmark.text, x, y)
}
