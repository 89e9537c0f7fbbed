import { badgeDiscColor, badgeSvg } from '@/components/share/cards/badgeSvg'
import { fillDisc, svgToImage } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingSize, drawFittedFigure, drawEllipsizedText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { contentLeft, drawKicker } from './layout'

const badgeSize = 68
const nameWidth = 100
const smallestName = 11.5

export async function drawBadges({ ctx, u, palette: { accent, light } }: CardDrawContext, slide: RecapSlide<'badges'>) {
  drawKicker(ctx, slide.kicker, accent)
  drawFittedFigure(ctx, slide.number, 18, 232, 320, { size: 140, colour: accent })
  drawEllipsizedText(ctx, slide.unit, contentLeft, 276, 320, { font: displayFont(40), colour: light })
  if (slide.levels) {
    drawEllipsizedText(ctx, slide.levels, contentLeft, 308, 320, { font: textFont(15.5), colour: light })
  }

  const nameFont = (size: number) => textFont(size, 600)
  const names = slide.items.map(({ name }) => name)
  const nameSize = Math.max(smallestName, fittingSize(ctx, names, nameWidth, 14, nameFont))
  ctx.textAlign = 'center'
  for (const [index, { badge, name, level }] of slide.items.entries()) {
    const [column, row] = [index % 3, Math.floor(index / 3)]
    const [x, y] = [76 + 104 * column, 348 + 136 * row]
    fillDisc(ctx, x, y + 40, 40, badgeDiscColor)
    const badgeImage = await svgToImage(badgeSvg(badge, 2 * Math.round(u(badgeSize))))
    ctx.drawImage(badgeImage, x - badgeSize / 2, y + 6, badgeSize, badgeSize)
    drawEllipsizedText(ctx, name, x, y + 102, nameWidth, { font: nameFont(nameSize), colour: light })
    if (level) drawEllipsizedText(ctx, level, x, y + 120, nameWidth, { font: textFont(13), colour: light })
  }
  ctx.textAlign = 'left'
}
