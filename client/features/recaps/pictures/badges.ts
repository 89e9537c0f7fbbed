/*
 * Draws the badges slide: a large number with its unit, an optional line about levels, and a grid
 * of three badges per row. `drawBadges` finds one font size for all names and centres the text for
 * the grid, on which `drawBadge` relies. It expects a context already scaled to design units.
 */
import { badgeDiscColor, badgeSvg } from '@/components/share/cards/badgeSvg'
import { fillDisc, svgToImage } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingFontSize, drawFittedFigure, drawEllipsizedText } from '@/components/share/engine/text'
import type { RecapBadge, RecapSlide } from '@/utils/recaps/yearReview'
import { drawKicker, drawTextLine, figureLeft, maxTextWidth } from './layout'

const badgeSize = 68
const maxNameWidth = 100
const minNameSize = 11.5

export async function drawBadges(card: CardDrawContext, slide: RecapSlide<'badges'>) {
  const { ctx, palette: { accent, light } } = card
  drawKicker(ctx, slide.kicker, accent)
  drawFittedFigure(ctx, slide.number, figureLeft, 232, maxTextWidth, { size: 140, colour: accent })
  drawTextLine(ctx, slide.unit, 276, displayFont(40), light)
  if (slide.levels) drawTextLine(ctx, slide.levels, 308, textFont(15.5), light)

  const nameFont = (size: number) => textFont(size, 600)
  const names = slide.items.map(({ name }) => name)
  // The names share one size, so that the grid looks even. Below 11.5 it doesn't shrink further,
  // and `drawBadge` shortens the names that are still too wide.
  const nameSize = Math.max(minNameSize, fittingFontSize(ctx, names, maxNameWidth, 14, nameFont))
  ctx.textAlign = 'center'
  for (const [index, badge] of slide.items.entries()) {
    // The fifth badge has index 4, so it is in column 1 and row 1, with its centre at 76 + 104 =
    // 180 and its top at 348 + 136 = 484.
    const [column, row] = [index % 3, Math.floor(index / 3)]
    const [columnWidth, rowHeight] = [104, 136]
    await drawBadge(card, badge, 76 + columnWidth * column, 348 + rowHeight * row, nameFont(nameSize))
  }
  ctx.textAlign = 'left'
}

async function drawBadge(
  { ctx, u: toPixels, palette: { light } }: CardDrawContext, { badge, name, level }: RecapBadge,
  centre: number, top: number, nameFont: string,
) {
  const discRadius = 40
  fillDisc(ctx, centre, top + discRadius, discRadius, badgeDiscColor)
  // The image needs a size in real pixels, unlike the drawing calls, and is rendered at double
  // resolution.
  const sharpImageSize = 2 * Math.round(toPixels(badgeSize))
  const badgeImage = await svgToImage(badgeSvg(badge, sharpImageSize))
  ctx.drawImage(badgeImage, centre - badgeSize / 2, top + discRadius - badgeSize / 2, badgeSize, badgeSize)
  drawEllipsizedText(ctx, name, centre, top + 102, maxNameWidth, { font: nameFont, colour: light })
  if (level) drawEllipsizedText(ctx, level, centre, top + 120, maxNameWidth, { font: textFont(13), colour: light })
}
