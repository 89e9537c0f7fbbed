import { drawStarRow } from '../cards/stars'
import type { Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import {
  fittingSize, shortenNames, drawFittedFigure, drawEllipsizedText, drawStyledText, measureTextWidth,
} from '../engine/text'
import { creamText } from '../engine/themes'
import { buddyCardLayout, drawDivider, renderBuddyCard, drawKicker, type BuddyCard, type BuddyCardModel } from './buddyCard'
import { drawRichText, fittingTextSize } from './richText'
import { drawTiltedCover, type CardCover } from './tiltedCover'

interface Favourite {
  label: string
  title: string
  rating: number | null
}

/** Text about the longest book, and the title within it. */
interface LongestBook {
  text: string
  title: string
}

export interface YearTogetherCardModel extends BuddyCardModel {
  /** Number of books, shown in a large font. */
  count: string
  /** Text under the number. */
  unit: string
  /** Only the first five are shown. */
  covers: CardCover[]
  favourite: Favourite | null
  longest: LongestBook | null
}

const margin = 13
const footFont = { size: 9.5, minSize: 6.5 }
const heights = { kicker: 16, count: 66, unit: 32 }
const maxCovers = 5
const maxCoversRoom = 100
const minCoversRoom = 34
const maxCoverDistance = 31
const maxCoverDegrees = 16

/** Draws the card of a year of reading with a friend. */
export function drawYearTogetherCard(model: YearTogetherCardModel): Promise<HTMLCanvasElement> {
  const layout = buddyCardLayout(model.format, 235 + footHeight(model), 50)
  return renderBuddyCard(model, layout, { margin, fontSize: 10.5, avatarSize: 20 }, card => draw(card, model))
}

const footHeight = ({ favourite, longest }: YearTogetherCardModel) => favourite || longest ? 34 : 0

async function draw(card: BuddyCard, model: YearTogetherCardModel) {
  const { count, unit, line, covers } = model
  const { ctx, palette: { accent }, width, height } = card
  const footTop = height - margin - footHeight(model)
  const contentWidth = width - 2 * margin

  let y = card.top + 18
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  drawKicker(card, model, y, { margin, size: 8.5 })
  y += heights.kicker

  ctx.textBaseline = 'alphabetic'
  // Compensate for the space at the left of large figures.
  drawFittedFigure(ctx, count, margin - 2, y + 50, contentWidth, { size: 72, colour: accent })
  y += heights.count
  drawStyledText(ctx, unit, margin, y + 21, { font: displayFont(26), colour: '#FFFFFF' })
  y += heights.unit

  const lineSize = fittingTextSize(ctx, line, contentWidth, 10.5)
  const lineStyle = { width: contentWidth, size: lineSize, lineHeight: 1.45, boldColour: accent }
  y += 6 + drawRichText(ctx, line, margin, y, lineStyle)

  const coversRoom = Math.min(maxCoversRoom, footTop - 6 - y)
  if (coversRoom > minCoversRoom) await drawFan(card, covers.slice(0, maxCovers), y, coversRoom)
  if (footHeight(model)) drawFoot(card, model, footTop + 4)
}

/** Draws covers like a fan of cards, with the middle one highest. */
async function drawFan({ ctx, width: cardWidth, palette }: BuddyCard, covers: CardCover[], top: number, room: number) {
  const height = Math.min(room - 12, 72)
  const width = 0.66 * height
  const lastIndex = covers.length - 1
  const distance = Math.min(maxCoverDistance, (cardWidth - 2 * margin - width) / Math.max(1, lastIndex))
  const left = (cardWidth - (width + distance * lastIndex)) / 2
  const middleIndex = lastIndex / 2
  for (const [i, cover] of covers.entries()) {
    const stepsFromMiddle = i - middleIndex
    const angle = lastIndex === 0 ? 0 : stepsFromMiddle / middleIndex * maxCoverDegrees
    const [x, y] = [left + i * distance, top + 6 + Math.abs(stepsFromMiddle) * 6]
    await drawTiltedCover(ctx, cover, { x, y, width, height, angle, blur: 14 }, palette)
  }
}

function drawFoot(card: BuddyCard, { favourite, longest }: YearTogetherCardModel, top: number) {
  const { ctx, width } = card
  drawDivider(ctx, top, width, margin)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  const firstLineY = top + 7
  if (favourite) drawFavourite(card, favourite, firstLineY)
  if (longest) drawLongest(card, longest, favourite ? firstLineY + 13 : firstLineY)
}

function drawLongest({ ctx, width }: BuddyCard, { text, title }: LongestBook, y: number) {
  const contentWidth = width - 2 * margin
  const fontOf = (size: number) => textFont(size, 500)
  const size = Math.max(footFont.minSize, fittingSize(ctx, [text], contentWidth, footFont.size, fontOf))
  ctx.font = fontOf(size)
  const shortText = shortenNames(ctx, text, [title], contentWidth)
  drawStyledText(ctx, shortText, margin, y, { font: fontOf(size), colour: creamText, alpha: 0.85 })
}

/** Draws the label, title and rating in one line. Reduces the font size first, and then shortens the title. */
function drawFavourite({ ctx, width, palette: { accent } }: BuddyCard, favourite: Favourite, y: number) {
  const contentWidth = width - 2 * margin
  let { size } = footFont
  let widths = measureFavourite(ctx, favourite, size)
  const isTooWide = () => widths.label + widths.title + widths.stars > contentWidth
  while (isTooWide() && size > footFont.minSize) {
    size -= 0.5
    widths = measureFavourite(ctx, favourite, size)
  }

  const { label, title, rating } = favourite
  const titleX = margin + widths.label
  const titleRoom = contentWidth - widths.label - widths.stars
  drawStyledText(ctx, `${label} `, margin, y, { font: textFont(size, 500), colour: creamText })
  drawEllipsizedText(ctx, title, titleX, y, titleRoom, { font: textFont(size, 600), colour: accent })
  if (rating === null) return
  const titleEnd = titleX + Math.min(widths.title, titleRoom)
  const scale = size / footFont.size
  drawStarRow(ctx, rating, titleEnd + 4, y + 1, scale * 8, accent)
}

const measureFavourite = (ctx: Context, { label, title, rating }: Favourite, size: number) => ({
  label: measureTextWidth(ctx, `${label} `, textFont(size, 500)),
  title: measureTextWidth(ctx, title, textFont(size, 600)),
  stars: rating === null ? 0 : size / footFont.size * 52,
})
