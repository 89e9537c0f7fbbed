import { drawStarRow } from '../cards/stars'
import { displayFont, textFont } from '../engine/fonts'
import { fittingSize, shortenNames, drawFittedFigure, drawEllipsizedText, drawStyledText } from '../engine/text'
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

const margin = 13

/** Draws the card of a year of reading with a friend. */
export function drawYearTogetherCard(model: YearTogetherCardModel): Promise<HTMLCanvasElement> {
  const layout = buddyCardLayout(model.format, 235 + footHeight(model), 50)
  return renderBuddyCard(model, layout, { margin, fontSize: 10.5, avatarSize: 20 }, card => draw(card, model))
}

const footHeight = ({ favourite, longest }: YearTogetherCardModel) => favourite || longest ? 34 : 0

async function draw(card: BuddyCard, model: YearTogetherCardModel) {
  const { count, unit, line, covers } = model
  const { ctx, palette: { accent }, width, height } = card
  const foot = footHeight(model)
  const contentWidth = width - 2 * margin

  let y = card.top + 18
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  drawKicker(card, model, y, { margin, size: 8.5 })
  y += 16

  ctx.textBaseline = 'alphabetic'
  // Compensate for the space at the left of large figures.
  drawFittedFigure(ctx, count, margin - 2, y + 50, contentWidth, { size: 72, colour: accent })
  y += 66
  drawStyledText(ctx, unit, margin, y + 21, { font: displayFont(26), colour: '#FFFFFF' })
  y += 32

  y += 6 + drawRichText(ctx, line, margin, y, {
    width: contentWidth, size: fittingTextSize(ctx, line, contentWidth, 10.5), lineHeight: 1.45, boldColour: accent,
  })

  const room = Math.min(100, height - margin - foot - 6 - y)
  if (room > 34) await drawFan(card, covers.slice(0, 5), y, room)
  if (foot) drawFoot(card, model, height - margin - foot + 4)
}

/** Draws covers like a fan of cards, with the middle one highest. */
async function drawFan({ ctx, width: cardWidth, palette }: BuddyCard, covers: CardCover[], top: number, room: number) {
  const height = Math.min(room - 12, 72)
  const width = 0.66 * height
  const gaps = covers.length - 1
  const step = Math.min(31, (cardWidth - 2 * margin - width) / Math.max(1, gaps))
  const left = (cardWidth - (width + step * gaps)) / 2
  const middle = gaps / 2
  for (const [i, cover] of covers.entries()) {
    const fromMiddle = i - middle
    await drawTiltedCover(ctx, cover, {
      x: left + i * step,
      y: top + 6 + Math.abs(fromMiddle) * 6,
      width,
      height,
      angle: middle && fromMiddle / middle * 16,
      blur: 14,
    }, palette)
  }
}

function drawFoot(card: BuddyCard, { favourite, longest }: YearTogetherCardModel, line: number) {
  const { ctx, width } = card
  drawDivider(ctx, line, width, margin)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  let y = line + 7
  if (favourite) {
    drawFavourite(card, favourite, y)
    y += 13
  }
  if (!longest) return
  const [room, fontOf] = [width - 2 * margin, (size: number) => textFont(size, 500)]
  const font = fontOf(Math.max(footFont.least, fittingSize(ctx, [longest.text], room, footFont.size, fontOf)))
  ctx.font = font
  const text = shortenNames(ctx, longest.text, [longest.title], room)
  drawStyledText(ctx, text, margin, y, { font, colour: creamText, alpha: 0.85 })
}

const footFont = { size: 9.5, least: 6.5 }

function drawFavourite({ ctx, width, palette: { accent } }: BuddyCard, { label, title, rating }: Favourite, y: number) {
  const measure = (text: string, font: string) => {
    ctx.font = font
    return ctx.measureText(text).width
  }
  const widthsAt = (size: number) => ({
    label: measure(`${label} `, textFont(size, 500)),
    title: measure(title, textFont(size, 600)),
    stars: rating === null ? 0 : size / footFont.size * 52,
  })
  let { size } = footFont
  let widths = widthsAt(size)
  const contentWidth = width - 2 * margin
  while (widths.label + widths.title + widths.stars > contentWidth && size > footFont.least) {
    size -= 0.5
    widths = widthsAt(size)
  }
  const titleX = margin + widths.label
  const titleRoom = contentWidth - widths.label - widths.stars
  drawStyledText(ctx, `${label} `, margin, y, { font: textFont(size, 500), colour: creamText })
  drawEllipsizedText(ctx, title, titleX, y, titleRoom, { font: textFont(size, 600), colour: accent })
  if (rating === null) return
  const starsX = titleX + Math.min(widths.title, titleRoom) + 4
  drawStarRow(ctx, rating, starsX, y + 1, size / footFont.size * 8, accent)
}
