/*
 * Draws a share card with a kicker, a book title, a line of rich text, the tilted cover and up to
 * two reviews. drawReadTogetherCard calculates the layout and hands drawContent to renderBuddyCard
 * as the drawing step. The text is placed from the top down, with y moving by the height of what
 * was drawn, while the footer is placed from the bottom up. The cover gets the room left between
 * them. The functions draw on one shared canvas context, so settings such as the font carry over
 * from one call to the next.
 */
import { drawStarRow } from '../cards/stars'
import type { Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import { fitTextLines, drawEllipsizedText, drawStyledText, measureTextWidth } from '../engine/text'
import { creamText } from '../engine/themes'
import { drawInitialAvatar, type CardPerson } from './avatars'
import { buddyCardLayout, drawDivider, renderBuddyCard, drawKicker, type BuddyCard, type BuddyCardModel } from './buddyCard'
import { drawRichText, fittingTextSize, shortenQuote } from './richText'
import { drawTiltedCover, type CardCover } from './tiltedCover'

interface FriendReview {
  person: CardPerson
  rating: number | null
  quote: string | null
}

/**
 * Null quotes mean a card without a footer. An empty array still reserves the 70 points and draws
 * the divider, because an array is truthy even when it is empty.
 */
export interface ReadTogetherCardModel extends BuddyCardModel {
  title: string
  cover: CardCover
  /** Only the first two are shown. */
  quotes: FriendReview[] | null
}

// Sizes in points.
const margin = 14
const headerGap = 16
const blockGap = 8
const kickerText = { size: 9, height: 19 }
const titleText = { maxSize: 38, minSize: 22, lineHeight: 0.95, maxLines: 2 }
const lineText = { maxSize: 11.5, lineHeight: 1.45 }
const coverSizes = { minRoom: 30, maxRoom: 110, maxHeight: 90, ratio: 0.66 }
const footer = { height: 70, dividerTop: 6, reviewsTop: 15, maxReviews: 2, reviewGap: 10 }
const quoteText = { size: 9.5, lineHeight: 1.35, maxLines: 2 }
const personSizes = { avatar: 18, gap: 5, name: 10, height: 21 }
const stars = { size: 8, height: 11 }

export function drawReadTogetherCard(model: ReadTogetherCardModel): Promise<HTMLCanvasElement> {
  const layout = buddyCardLayout(model.format, 195 + footerHeight(model), 60)
  return renderBuddyCard(model, layout, { margin, fontSize: 11, avatarSize: 22 }, card => drawContent(card, model))
}

const footerHeight = ({ quotes }: ReadTogetherCardModel) => quotes ? footer.height : 0

async function drawContent(card: BuddyCard, model: ReadTogetherCardModel) {
  const { title, line, cover, quotes } = model
  const { ctx, palette: { accent }, contentWidth, height } = card

  let y = card.top + headerGap
  drawKicker(card, model, y, kickerText.size)
  y += kickerText.height
  y += drawTitle(card, title, y) + blockGap

  // Shrinks the line until it fits on four lines, down to 8.5 points at the least. If it is still
  // too long, drawRichText drops the remaining lines.
  const lineSize = fittingTextSize(ctx, line, contentWidth, lineText.maxSize)
  const lineStyle = { width: contentWidth, size: lineSize, lineHeight: lineText.lineHeight, boldColour: accent }
  y += drawRichText(ctx, line, margin, y, lineStyle) + blockGap

  // The same footerHeight is part of the height passed to buddyCardLayout, so the two uses have to
  // stay in step.
  const footerTop = height - margin - footerHeight(model)
  const coverRoom = Math.min(coverSizes.maxRoom, footerTop - blockGap - y)
  // With 30 points of room or less, the card goes without a cover. Awaiting the cover keeps the
  // returned promise pending until the picture is drawn.
  if (coverRoom > coverSizes.minRoom) await drawCover(card, cover, y, coverRoom)
  if (quotes) drawReviews(card, quotes, footerTop)
}

/** Draws the title on one line, in a smaller size if necessary, or else on two lines. Returns its height. */
function drawTitle({ ctx, contentWidth, palette }: BuddyCard, title: string, top: number): number {
  let size = titleText.maxSize
  const fitsOnOneLine = () => measureTextWidth(ctx, title, displayFont(size)) <= contentWidth
  // The loop ends above 22 points only if the title fits on one line, so a second line is needed
  // only at 22. One line at 38 points is 36.1 high, two lines at 22 are 41.8 high.
  while (size > titleText.minSize && !fitsOnOneLine()) size--

  const titleStyle = { font: displayFont(size), colour: palette.accent }
  // fitTextLines isn't given a font, so it measures with the one set here.
  ctx.font = titleStyle.font
  const lines = fitTextLines(ctx, title, titleText.maxLines, contentWidth)
  const lineHeight = titleText.lineHeight * size
  lines.forEach((line, i) => drawStyledText(ctx, line, margin, top + i * lineHeight, titleStyle))
  return lines.length * lineHeight
}

function drawCover({ ctx, width: cardWidth, palette }: BuddyCard, cover: CardCover, top: number, room: number) {
  // In 110 points of room, the cover is 90 high and 59.4 wide, with 10 points above and below. In
  // 60 points, it is 52 high and 34.32 wide.
  const height = Math.min(room - 8, coverSizes.maxHeight)
  const width = coverSizes.ratio * height
  const [x, y] = [(cardWidth - width) / 2, top + (room - height) / 2]
  return drawTiltedCover(ctx, cover, { x, y, width, height, degrees: -5, shadowBlur: 22 }, palette)
}

function drawReviews(card: BuddyCard, reviews: readonly FriendReview[], footerTop: number) {
  drawDivider(card, footerTop + footer.dividerTop)
  const shownReviews = reviews.slice(0, footer.maxReviews)
  // For a content width of 210, two reviews are 100 wide and start 110 apart. Math.max prevents a
  // division by zero if the list is empty.
  const reviewWidth = (card.contentWidth - footer.reviewGap) / Math.max(1, shownReviews.length)
  shownReviews.forEach((review, i) => {
    const x = margin + i * (reviewWidth + footer.reviewGap)
    drawReview(card, review, x, footerTop + footer.reviewsTop, reviewWidth)
  })
}

function drawReview(card: BuddyCard, { person, rating, quote }: FriendReview, x: number, top: number, width: number) {
  const { ctx, palette: { accent } } = card
  drawReviewer(ctx, person, x, top, width)
  let y = top + personSizes.height
  // A rating of 0 still gets a row of stars. Null leaves the row out, and the quote moves up by 11
  // points.
  if (rating !== null) {
    drawStarRow(ctx, rating, x, y, stars.size, accent)
    y += stars.height
  }
  if (quote === null) return
  const { size, lineHeight, maxLines } = quoteText
  ctx.save()
  ctx.globalAlpha = 0.92
  // Width and size must be the same as in the drawRichText call below. Otherwise the shortened
  // quote could wrap onto more than two lines.
  const text = shortenQuote(ctx, quote, width, size, maxLines)
  drawRichText(ctx, [{ text }], x, y, { width, size, lineHeight, boldColour: accent })
  ctx.restore()
}

function drawReviewer(ctx: Context, person: CardPerson, x: number, top: number, width: number) {
  const avatarRadius = personSizes.avatar / 2
  const middle = top + avatarRadius
  drawInitialAvatar(ctx, person, x + avatarRadius, middle, personSizes.avatar)
  // The name gets what is left beside the avatar: 77 points in a column of 100.
  const nameOffset = personSizes.avatar + personSizes.gap
  const nameStyle = { font: textFont(personSizes.name, 600), colour: creamText }
  ctx.textAlign = 'left'
  drawEllipsizedText(ctx, person.name, x + nameOffset, middle, width - nameOffset, nameStyle)
}
