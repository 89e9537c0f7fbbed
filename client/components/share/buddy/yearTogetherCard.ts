/*
 * Draws a share card with a large count, its unit, a summary, a fan of up to five covers and a
 * footer about one or two books. drawYearTogetherCard calculates the layout and passes drawContent
 * to renderBuddyCard. The text runs from the top down and the footer is fixed to the bottom, so
 * the fan adapts to the room between them and is left out if there is too little. The functions
 * share one canvas context and depend on its current font and baseline.
 */
import { drawStarRow } from '../cards/stars'
import type { Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import {
  fittingFontSize, shortenNames, drawFittedFigure, drawEllipsizedText, drawStyledText, measureTextWidth,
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

export interface YearTogetherCardModel extends BuddyCardModel {
  /** Number of books, shown in a large font. */
  count: string
  /** Text under the number. */
  unit: string
  /** Only the first five are shown. */
  covers: CardCover[]
  favourite: Favourite | null
  /** Text about the longest book, and the title within it. */
  longest: { text: string, title: string } | null
}

// Sizes in points.
const margin = 13
const headerGap = 18
const blockGap = 6
const kickerText = { size: 8.5, height: 16 }
const countText = { size: 72, baseline: 50, height: 66 }
const unitText = { size: 26, baseline: 21, height: 32 }
const summaryText = { maxSize: 10.5, lineHeight: 1.45 }
const fan = { maxCovers: 5, minRoom: 34, maxRoom: 100, padding: 6, maxDistance: 31, drop: 6, maxDegrees: 16 }
const coverSizes = { maxHeight: 72, ratio: 0.66 }
const footerFont = { size: 9.5, minSize: 6.5, lineHeight: 13 }
/** Sizes of the stars at the full font size. */
const stars = { size: 8, rowWidth: 52 }

export function drawYearTogetherCard(model: YearTogetherCardModel): Promise<HTMLCanvasElement> {
  const layout = buddyCardLayout(model.format, 235 + footerHeight(model), 50)
  return renderBuddyCard(model, layout, { margin, fontSize: 10.5, avatarSize: 20 }, card => drawContent(card, model))
}

/**
 * The condition covers both books: either of them reserves the full 34 points, enough for two
 * lines. These start 11 and 24 points below footerTop, which leaves 10 points for the second one.
 */
const footerHeight = ({ favourite, longest }: YearTogetherCardModel) => favourite || longest ? 34 : 0

async function drawContent(card: BuddyCard, model: YearTogetherCardModel) {
  const { line: summary, covers } = model
  const { ctx, palette: { accent }, contentWidth, height } = card
  const footerTop = height - margin - footerHeight(model)

  let y = card.top + headerGap
  drawKicker(card, model, y, kickerText.size)
  y += kickerText.height

  drawCountWithUnit(card, model, y)
  y += countText.height + unitText.height

  // The summary shrinks in steps of 0.25 until it fits on four lines, from 10.5 to no less than
  // 7.75 points. A longer summary moves y down and leaves less room for the covers.
  const size = fittingTextSize(ctx, summary, contentWidth, summaryText.maxSize)
  const summaryStyle = { width: contentWidth, size, lineHeight: summaryText.lineHeight, boldColour: accent }
  y += drawRichText(ctx, summary, margin, y, summaryStyle) + blockGap

  const coversRoom = Math.min(fan.maxRoom, footerTop - blockGap - y)
  // Waits for the fan, so that the promise of drawContent doesn't resolve before the covers are
  // drawn.
  if (coversRoom > fan.minRoom) await drawFan(card, covers.slice(0, fan.maxCovers), y, coversRoom)
  if (footerHeight(model) > 0) drawFooter(card, model, footerTop + 4)
}

function drawCountWithUnit(card: BuddyCard, { count, unit }: YearTogetherCardModel, top: number) {
  const { ctx, palette, contentWidth } = card
  // Both texts below are positioned by their baseline: the count at top + 50 and the unit at top +
  // 87. drawRichText switches to 'top' afterwards, and the footer functions don't set a baseline
  // themselves.
  ctx.textBaseline = 'alphabetic'
  const countStyle = { size: countText.size, colour: palette.accent }
  // Compensate for the space at the left of large figures.
  drawFittedFigure(ctx, count, margin - 2, top + countText.baseline, contentWidth, countStyle)
  const unitBaseline = top + countText.height + unitText.baseline
  drawStyledText(ctx, unit, margin, unitBaseline, { font: displayFont(unitText.size), colour: '#FFFFFF' })
}

/** Draws covers like a fan of cards, with the middle one highest. */
async function drawFan(card: BuddyCard, covers: readonly CardCover[], top: number, room: number) {
  // With 100 points of room, a cover is 72 high and 47.52 wide.
  const height = Math.min(room - 2 * fan.padding, coverSizes.maxHeight)
  const width = coverSizes.ratio * height
  const lastIndex = covers.length - 1
  // Covers move closer together if the fan would be wider than the content. Five covers of 47.52
  // at the full distance of 31 span 171.52 points. Math.max prevents a division by zero for a
  // single cover.
  const distance = Math.min(fan.maxDistance, (card.contentWidth - width) / Math.max(1, lastIndex))
  const left = (card.width - (width + distance * lastIndex)) / 2
  const middleIndex = lastIndex / 2
  // Draws one cover after the other, because they overlap. If they were loaded and drawn in
  // parallel, their stacking order would depend on which picture arrives first.
  for (const [i, cover] of covers.entries()) {
    const stepsFromMiddle = i - middleIndex
    const x = left + i * distance
    const y = top + fan.padding + Math.abs(stepsFromMiddle) * fan.drop
    // Five covers are turned by -16, -8, 0, 8 and 16 degrees and lowered by 12, 6, 0, 6 and 12
    // points. A single cover stays upright; without the check, 0 / 0 would give NaN.
    const degrees = lastIndex === 0 ? 0 : stepsFromMiddle / middleIndex * fan.maxDegrees
    await drawTiltedCover(card.ctx, cover, { x, y, width, height, degrees, shadowBlur: 14 }, card.palette)
  }
}

function drawFooter(card: BuddyCard, { favourite, longest }: YearTogetherCardModel, top: number) {
  drawDivider(card, top)
  const firstLineY = top + 7
  const secondLineY = firstLineY + footerFont.lineHeight
  if (favourite) drawFavouriteBook(card, favourite, firstLineY)
  // Without a favourite, the longest book moves up to the first line.
  if (longest) drawLongestBook(card, longest.text, longest.title, favourite ? secondLineY : firstLineY)
}

function drawLongestBook({ ctx, contentWidth }: BuddyCard, text: string, title: string, y: number) {
  const fontOf = (size: number) => textFont(size, 500)
  // Shrinks the whole text first, but not below 6.5 points. shortenNames then gets the title as
  // the part that it may shorten, and measures with the font set above it.
  const size = Math.max(footerFont.minSize, fittingFontSize(ctx, [text], contentWidth, footerFont.size, fontOf))
  ctx.font = fontOf(size)
  const shortText = shortenNames(ctx, text, [title], contentWidth)
  drawStyledText(ctx, shortText, margin, y, { font: fontOf(size), colour: creamText, alpha: 0.85 })
}

/** Draws the label, title and rating in one line. For long titles, the font shrinks before the title is shortened. */
function drawFavouriteBook({ ctx, contentWidth, palette: { accent } }: BuddyCard, favourite: Favourite, y: number) {
  const { label, title, rating } = favourite
  let { size } = footerFont
  let widths = measureFavourite(ctx, favourite, size)
  const isTooWide = () => widths.label + widths.title + widths.stars > contentWidth
  // The widths have to be measured again after each step, because isTooWide reads the current
  // values. At 6.5 points the loop stops, even if the line is still too wide.
  while (size > footerFont.minSize && isTooWide()) {
    size -= 0.5
    widths = measureFavourite(ctx, favourite, size)
  }

  const titleX = margin + widths.label
  // Label and stars keep their full width, so a title that is too long is the part that gets cut.
  const titleRoom = contentWidth - widths.label - widths.stars
  drawStyledText(ctx, `${label} `, margin, y, { font: textFont(size, 500), colour: creamText })
  drawEllipsizedText(ctx, title, titleX, y, titleRoom, { font: textFont(size, 600), colour: accent })
  if (rating === null) return
  // The stars follow the end of a short title, or the end of the available room if the title was
  // cut.
  const titleEnd = titleX + Math.min(widths.title, titleRoom)
  const starSize = size / footerFont.size * stars.size
  drawStarRow(ctx, rating, titleEnd + 4, y + 1, starSize, accent)
}

/**
 * The label is measured with its trailing space, just as it is drawn, so the title starts at the
 * right place. Without a rating, the room for the stars goes to the title.
 */
const measureFavourite = (ctx: Context, { label, title, rating }: Favourite, size: number) => ({
  label: measureTextWidth(ctx, `${label} `, textFont(size, 500)),
  title: measureTextWidth(ctx, title, textFont(size, 600)),
  stars: rating === null ? 0 : size / footerFont.size * stars.rowWidth,
})
