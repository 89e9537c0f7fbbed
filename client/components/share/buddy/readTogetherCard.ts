import { drawStarRow } from '../cards/stars'
import { displayFont, textFont } from '../engine/fonts'
import { fitTextLines, drawEllipsizedText, drawStyledText, measureTextWidth } from '../engine/text'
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
const kickerHeight = 19
const titleSizes = { max: 38, min: 22 }
const maxCoverRoom = 110
const minCoverRoom = 30
const quotesHeight = 70
const quoteGap = 10
const quoteFontSize = 9.5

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
  y += kickerHeight
  y = drawTitle(card, title, y) + 8

  const lineSize = fittingTextSize(ctx, line, contentWidth, 11.5)
  const lineStyle = { width: contentWidth, size: lineSize, lineHeight: 1.45, boldColour: accent }
  y += 8 + drawRichText(ctx, line, margin, y, lineStyle)

  const coverRoom = Math.min(maxCoverRoom, height - margin - footHeight(model) - 8 - y)
  if (coverRoom > minCoverRoom) await drawCover(card, cover, y, coverRoom)
  if (quotes) drawQuotes(card, quotes)
}

/** Draws the title on up to two lines, smaller if it is long. Returns its bottom edge. */
function drawTitle({ ctx, width, palette }: BuddyCard, title: string, top: number): number {
  const contentWidth = width - 2 * margin
  let size = titleSizes.max
  while (size > titleSizes.min && measureTextWidth(ctx, title, displayFont(size)) > contentWidth) size--

  let y = top
  ctx.font = displayFont(size)
  for (const titleLine of fitTextLines(ctx, title, 2, contentWidth)) {
    drawStyledText(ctx, titleLine, margin, y, { font: displayFont(size), colour: palette.accent })
    y += 0.95 * size
  }
  return y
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
  const shownQuotes = quotes.slice(0, 2)
  const quoteWidth = (width - 2 * margin - quoteGap) / Math.max(1, shownQuotes.length)
  shownQuotes.forEach((quote, i) => {
    drawQuote(card, quote, margin + i * (quoteWidth + quoteGap), top + 9, quoteWidth)
  })
}

function drawQuote(
  { ctx, palette: { accent } }: BuddyCard, { person, rating, quote }: CardQuote, x: number, top: number, width: number,
) {
  const avatarSize = 18
  const avatarMiddle = top + avatarSize / 2
  drawInitialAvatar(ctx, person, x + avatarSize / 2, avatarMiddle, avatarSize)
  const nameOffset = avatarSize + 5
  const nameStyle = { font: textFont(10, 600), colour: creamText }
  ctx.textAlign = 'left'
  drawEllipsizedText(ctx, person.name, x + nameOffset, avatarMiddle, width - nameOffset, nameStyle)

  let y = top + 21
  if (rating !== null) {
    drawStarRow(ctx, rating, x, y, 8, accent)
    y += 11
  }
  if (quote === null) return
  ctx.save()
  ctx.globalAlpha = 0.92
  const text = shortenQuote(ctx, quote, width, quoteFontSize, 2)
  drawRichText(ctx, [{ text }], x, y, { width, size: quoteFontSize, lineHeight: 1.35, boldColour: accent })
  ctx.restore()
}
