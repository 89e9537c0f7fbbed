import { drawStarRow } from '../cards/stars'
import { displayFont, textFont } from '../engine/fonts'
import { fitTextLines, drawEllipsizedText, drawStyledText } from '../engine/text'
import { creamText } from '../engine/themes'
import { drawInitialAvatar, type CardPerson } from './avatars'
import { buddyCardLayout, drawDivider, renderBuddyCard, drawKicker, type BuddyCard, type BuddyCardModel } from './buddyCard'
import { drawRichText, fittingTextSize, shortenQuote } from './richText'
import { drawTiltedCover, type CardCover } from './tiltedCover'

export interface CardQuote {
  person: CardPerson
  rating: number | null
  quote: string | null
}

export interface ReadTogetherCardModel extends BuddyCardModel {
  title: string
  cover: CardCover
  /** Only the first two are shown. */
  quotes: CardQuote[] | null
}

const margin = 14
const quotesHeight = 70

/** Draws the card of a book that friends have read together. */
export function drawReadTogetherCard(model: ReadTogetherCardModel): Promise<HTMLCanvasElement> {
  const layout = buddyCardLayout(model.format, 195 + footHeight(model), 60)
  return renderBuddyCard(model, layout, { margin, fontSize: 11, avatarSize: 22 }, card => draw(card, model))
}

const footHeight = ({ quotes }: ReadTogetherCardModel) => quotes ? quotesHeight : 0

async function draw(card: BuddyCard, model: ReadTogetherCardModel) {
  const { title, line, cover, quotes } = model
  const { ctx, palette: { accent }, width, height } = card
  const contentWidth = width - 2 * margin

  let y = card.top + 16
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  drawKicker(card, model, y, { margin, size: 9 })
  y += 19

  let size = 38
  const titleWidth = () => {
    ctx.font = displayFont(size)
    return ctx.measureText(title).width
  }
  while (titleWidth() > contentWidth && size > 22) size--
  for (const part of fitTextLines(ctx, title, 2, contentWidth)) {
    drawStyledText(ctx, part, margin, y, { font: displayFont(size), colour: accent })
    y += 0.95 * size
  }
  y += 8

  y += 8 + drawRichText(ctx, line, margin, y, {
    width: contentWidth, size: fittingTextSize(ctx, line, contentWidth, 11.5), lineHeight: 1.45, boldColour: accent,
  })

  const room = Math.min(110, height - margin - footHeight(model) - 8 - y)
  if (room > 30) await drawCover(card, cover, y, room)
  if (quotes) drawQuotes(card, quotes)
}

function drawCover({ ctx, width: cardWidth, palette }: BuddyCard, cover: CardCover, top: number, room: number) {
  const height = Math.min(room - 8, 90)
  const width = 0.66 * height
  const [x, y] = [(cardWidth - width) / 2, top + (room - height) / 2]
  return drawTiltedCover(ctx, cover, { x, y, width, height, angle: -5, blur: 22 }, palette)
}

function drawQuotes(card: BuddyCard, quotes: readonly CardQuote[]) {
  const { ctx, width, height } = card
  const top = height - margin - quotesHeight + 6
  drawDivider(ctx, top, width, margin)
  const shown = quotes.slice(0, 2)
  const column = (width - 2 * margin - 10) / Math.max(1, shown.length)
  shown.forEach((quote, i) => drawQuote(card, quote, margin + i * (column + 10), top + 9, column))
}

function drawQuote(
  { ctx, palette: { accent } }: BuddyCard, { person, rating, quote }: CardQuote, x: number, top: number, width: number,
) {
  drawInitialAvatar(ctx, person, x + 9, top + 9, 18)
  ctx.textAlign = 'left'
  drawEllipsizedText(ctx, person.name, x + 23, top + 9, width - 23, { font: textFont(10, 600), colour: creamText })
  let y = top + 21
  if (rating !== null) {
    drawStarRow(ctx, rating, x, y, 8, accent)
    y += 11
  }
  if (quote === null) return
  ctx.save()
  ctx.globalAlpha = 0.92
  const text = shortenQuote(ctx, quote, width, 9.5, 2)
  drawRichText(ctx, [{ text }], x, y, { width, size: 9.5, lineHeight: 1.35, boldColour: accent })
  ctx.restore()
}
