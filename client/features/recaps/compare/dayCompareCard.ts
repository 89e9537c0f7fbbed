import { centre } from '@/components/share/cards/layout'
import { hexToRgba } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { cardShape, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingSize, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'

export interface DayCompareRow {
  name: string
  now: string
  then: string
  /** Whether today's value is higher. */
  more: boolean
  change: string
}

export interface DayCompareCard {
  title: string
  /** Text at the top right. */
  date: string
  /** Names of the two days. */
  names: [string, string]
  rows: readonly DayCompareRow[]
}

export const drawDayCompare = (
  card: DayCompareCard, format: ShareFormat, theme: ShareThemeId, scale: number,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label: card.date, draw: context => draw(context, card) })

const sizes = {
  tall: { figure: 56, row: 100, title: 38, aside: 104, foot: 16, name: 13.5, change: 13, step: 19 },
  middle: { figure: 44, row: 74, title: 32, aside: 96, foot: 16, name: 13.5, change: 13, step: 19 },
  short: { figure: 34, row: 56, title: 26, aside: 96, foot: 8, name: 12, change: 11.5, step: 15 },
}

function draw({ ctx, u, height, palette }: CardDrawContext, { title, names, rows }: DayCompareCard) {
  ctx.scale(u(1), u(1))
  ctx.textAlign = 'center'
  const { accent, light } = palette
  const size = sizes[cardShape(height)]
  const titleSize = Math.max(0.6 * size.title, fittingSize(ctx, [title], 312, size.title, displayFont))

  const free = height - 20 - 58 - (titleSize + 34) - size.row * rows.length
  let y = 58 + Math.max(4, free / 2)
  drawEllipsizedText(ctx, title, centre, y + 0.82 * titleSize, 320, { font: displayFont(titleSize), colour: light })
  y += titleSize + 12

  const sides = [centre - size.aside, centre + size.aside] as const
  const heading = textFont(13.5, 600)
  drawStyledText(ctx, names[0], sides[0], y + 14, { font: heading, colour: accent })
  drawStyledText(ctx, names[1], sides[1], y + 14, { font: heading, colour: accent, alpha: 0.75 })
  y += 22

  const figures = rows.flatMap(({ now, then }) => [now, then])
  const figure = displayFont(fittingSize(ctx, figures, 112, size.figure, displayFont))
  for (const { name, now, then, more, change } of rows) {
    ctx.fillStyle = hexToRgba(accent, 0.3)
    ctx.fillRect(24, y, 312, Math.max(1, 1 / u(1)))
    const line = y + (size.row - size.foot) / 2 + 0.36 * size.figure
    drawStyledText(ctx, now, sides[0], line, { font: figure, colour: light })
    drawStyledText(ctx, then, sides[1], line, { font: figure, colour: light, alpha: 0.6 })

    const middle = line - 0.36 * size.figure
    drawStyledText(ctx, name, centre, middle, { font: textFont(size.name, 600), colour: accent })
    drawStyledText(ctx, change, centre, middle + size.step, {
      font: textFont(size.change, more ? 600 : 400), colour: light, alpha: more ? 1 : 0.75,
    })
    y += size.row
  }
}
