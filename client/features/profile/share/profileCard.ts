/*
 * Draws a profile as a shareable image: portrait, name and handle, then any book covers, a line
 * and a row of figures. `drawProfileCard` passes `drawContent` to the shared renderer as its
 * drawing step. There, `profileLayout` turns the card's height into one scale and one gap, from
 * which the upper edge of each part follows. The parts multiply their own sizes by that scale, so
 * they shrink together on a low card.
 */
import { initialOf } from '@contract/characters'
import { fillDisc, loadImage, type Context } from '@/components/share/engine/canvas'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { designWidth, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingFontSize, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'
import { apiAssetUrl } from '@/core/api'

export interface ProfileCard {
  name: string
  /** Username and date of signing up. */
  handle: string
  /**
   * Without a picture, or if it can't be loaded, the initial of the name is drawn instead.
   */
  avatarUrl: string | null
  covers: { title: string, author?: string, coverUrl: string | null }[]
  figures: { value: string, label: string }[]
}

export const drawProfileCard = (
  model: ProfileCard, format: ShareFormat, theme: ShareThemeId, scale: number, label: string,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label, draw: card => drawContent(card, model) })

// All sizes in this file are in design units.
const margin = 24
const centre = designWidth / 2
const contentWidth = designWidth - 2 * margin
const logoHeight = 66
const bottom = 22
const leastGap = 14
/**
 * Must match the offsets in `drawHead`: the handle starts at 106 + 58 = 164 and is 18 high, which
 * makes 182.
 */
const headHeight = 182
const coversHeight = 104
const figuresHeight = 73

/** Calculates the scale at which the content fits, and the gap between its parts. */
export function profileLayout(height: number, hasCovers: boolean): { scale: number, gap: number } {
  const contentHeight = headHeight + (hasCovers ? coversHeight : 0) + figuresHeight
  // There is a gap above the head, above the covers and above the line; without covers, one of
  // them goes.
  const gapCount = hasCovers ? 3 : 2
  const availableHeight = height - bottom - logoHeight
  // The scale never exceeds 1, so spare height widens the gaps: at 640 with covers, (552 - 359) /
  // 3 = 64.33. At 360, the scale is (272 - 42) / 359 = 0.6407, which leaves gaps of exactly 14.
  const scale = Math.min(1, (availableHeight - leastGap * gapCount) / contentHeight)
  return { scale, gap: (availableHeight - contentHeight * scale) / gapCount }
}

async function drawContent(card: CardDrawContext, profile: ProfileCard) {
  const { ctx, u: toPixels, height } = card
  const hasCovers = profile.covers.length > 0
  const { scale, gap } = profileLayout(height, hasCovers)
  const headTop = logoHeight + gap
  const coversTop = headTop + headHeight * scale + gap
  // Without covers, `coversTop` is already one gap below the head, so the line takes that place.
  const separatorTop = hasCovers ? coversTop + coversHeight * scale + gap : coversTop

  // From here on, the context converts design units to pixels, so the drawing functions must not
  // convert their coordinates again.
  ctx.scale(toPixels(1), toPixels(1))
  ctx.textAlign = 'center'
  await drawHead(card, profile, headTop, scale)
  await drawCovers(ctx, profile.covers, coversTop, scale)
  drawSeparator(card, separatorTop, scale)
  drawFigures(card, profile.figures, separatorTop + 15 * scale, scale)
}

/** Returns the baseline of a text from its upper edge. */
const baseline = (top: number, fontSize: number) => top + 0.85 * fontSize

async function drawHead({ ctx, palette }: CardDrawContext, profile: ProfileCard, top: number, scale: number) {
  const [radius, nameSize, handleSize] = [48 * scale, 48 * scale, 18 * scale]
  const nameTop = top + 106 * scale
  const handleTop = nameTop + 58 * scale
  await drawPortrait(ctx, profile, centre, top + radius, radius)

  const nameStyle = { font: displayFont(nameSize), colour: palette.light }
  drawEllipsizedText(ctx, profile.name, centre, baseline(nameTop, nameSize), contentWidth, nameStyle)
  const handleStyle = { font: textFont(handleSize, 400), colour: palette.light, alpha: 0.85 }
  drawEllipsizedText(ctx, profile.handle, centre, baseline(handleTop, handleSize), contentWidth, handleStyle)
}

async function drawCovers(ctx: Context, covers: ProfileCard['covers'], top: number, scale: number) {
  const [width, gap] = [69 * scale, 9 * scale]
  // The last cover has no gap after it, hence the subtraction: four covers at full scale take 4 *
  // 78 - 9 = 303 units, half of them left of the centre.
  const left = centre - (covers.length * (width + gap) - gap) / 2
  for (const [index, cover] of covers.entries()) {
    await drawBookCover(ctx, cover, left + index * (width + gap), top, width, { shadow: true, radius: 4 * scale })
  }
}

function drawSeparator({ ctx, u: toPixels, palette }: CardDrawContext, top: number, scale: number) {
  // The context is already scaled, so this is the length in design units of one pixel. It keeps
  // the line from getting thinner than that on a small image.
  const onePixel = 1 / toPixels(1)
  ctx.save()
  ctx.globalAlpha = 0.3
  ctx.fillStyle = palette.accent
  ctx.fillRect(margin, top, contentWidth, Math.max(1.5 * scale, onePixel))
  ctx.restore()
}

function drawFigures(
  { ctx, palette }: CardDrawContext, figures: ProfileCard['figures'], numberTop: number, scale: number,
) {
  const labelTop = numberTop + 40 * scale
  const [numberSize, labelSize] = [36 * scale, 15 * scale]
  const columnWidth = contentWidth / figures.length
  // Reduce the font size if a number is very long.
  const fittedSize = fittingFontSize(ctx, figures.map(({ value }) => value), columnWidth - 10, numberSize, displayFont)
  // All numbers share the fitted size, so one long number makes the others smaller too.
  const numberStyle = { font: displayFont(fittedSize), colour: palette.light }
  const labelStyle = { font: textFont(labelSize), colour: palette.accent }
  figures.forEach(({ value, label }, index) => {
    const x = margin + columnWidth * (index + 0.5)
    // The baseline comes from the unreduced size, so the numbers stay on the same line when their
    // font shrinks.
    drawStyledText(ctx, value, x, baseline(numberTop, numberSize), numberStyle)
    drawEllipsizedText(ctx, label, x, baseline(labelTop, labelSize), columnWidth - 4, labelStyle)
  })
}

async function drawPortrait(
  ctx: Context, { name, avatarUrl }: Pick<ProfileCard, 'name' | 'avatarUrl'>, x: number, y: number, radius: number,
) {
  const url = apiAssetUrl(avatarUrl)
  // A failed download counts as no picture, so it doesn't stop the rest of the card from being
  // drawn.
  const picture = url && await loadImage(url).catch(() => null)
  if (!picture) return drawInitial(ctx, name, x, y, radius)
  // The circular clip would also cut off everything drawn later, so it has to end with `restore`.
  ctx.save()
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
  ctx.clip()
  ctx.drawImage(picture, x - radius, y - radius, 2 * radius, 2 * radius)
  ctx.restore()
}

function drawInitial(ctx: Context, name: string, x: number, y: number, radius: number) {
  fillDisc(ctx, x, y, radius, '#F4E8D2')
  // The letter grows with the disc: 39 units at the full radius of 48.
  const fontSize = 39 / 48 * radius
  ctx.save()
  ctx.textBaseline = 'middle'
  drawStyledText(ctx, initialOf(name), x, y + radius / 48, { font: textFont(fontSize, 600), colour: '#46233F' })
  ctx.restore()
}
