/*
 * Draws a share image that compares the figures of two days, row by row. `drawDayCompare` hands
 * the canvas set-up to `renderShareCard`, which calls back into `drawContent`. That places the
 * title and the names of the days, settles one font for the figures, and passes each row to
 * `drawRow`. Sizes depend on the shape of the format, and everything is measured in design units
 * once the context is scaled.
 */
import { centreX, contentTop } from '@/components/share/cards/layout'
import { hexToRgba, type Context } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { cardShape, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingFontSize, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeColors, ShareThemeId } from '@/components/share/engine/themes'
import { contentLeft, contentWidth, maxTextWidth } from '../pictures/layout'

export interface DayCompareRow {
  name: string
  /**
   * Both figures arrive as finished text, so `more` has to say which day was higher. The drawing
   * code doesn't compare them.
   */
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
  renderShareCard({ format, theme, scale, label: card.date, draw: context => drawContent(context, card) })

/**
 * The row gap is part of `rowHeight`, not added to it: a tall row of 100 has 84 units for its
 * text.
 */
const rowText = { name: 13.5, change: 13, lineHeight: 19, rowGap: 16 }
/** Font sizes and distances in design units. `columnOffset` is the distance of the figures from the centre. */
const sizes = {
  tall: { ...rowText, title: 38, figure: 56, columnOffset: 104, rowHeight: 100 },
  middle: { ...rowText, title: 32, figure: 44, columnOffset: 96, rowHeight: 74 },
  short: { name: 12, change: 11.5, lineHeight: 15, rowGap: 8, title: 26, figure: 34, columnOffset: 96, rowHeight: 56 },
}

const titleGap = 12
const dayNamesHeight = 22
const bottomMargin = 20

/** Horizontal centres of the figures of the two days. */
type Columns = readonly [number, number]

function drawContent({ ctx, u: toPixels, height, palette }: CardDrawContext, { title, names, rows }: DayCompareCard) {
  // From here on, coordinates and font sizes are in design units, and the context turns them into
  // pixels.
  ctx.scale(toPixels(1), toPixels(1))
  ctx.textAlign = 'center'
  const size = sizes[cardShape(height)]
  // A long title shrinks to fit, but not below 60% of its size, which is 22.8 instead of 38 on a
  // tall card. What is still too wide then is cut off with an ellipsis.
  const titleSize = Math.max(0.6 * size.title, fittingFontSize(ctx, [title], contentWidth, size.title, displayFont))

  const contentHeight = titleSize + titleGap + dayNamesHeight + size.rowHeight * rows.length
  const freeHeight = height - contentTop - bottomMargin - contentHeight
  // Centres the content in the free height, and keeps the title at least 4 units below
  // `contentTop` if there is little or no room to spare.
  const titleTop = contentTop + Math.max(4, freeHeight / 2)
  const titleStyle = { font: displayFont(titleSize), colour: palette.light }
  drawEllipsizedText(ctx, title, centreX, titleTop + 0.82 * titleSize, maxTextWidth, titleStyle)

  const columns: Columns = [centreX - size.columnOffset, centreX + size.columnOffset]
  const dayNamesTop = titleTop + titleSize + titleGap
  const dayNameStyle = { font: textFont(13.5, 600), colour: palette.accent }
  drawStyledText(ctx, names[0], columns[0], dayNamesTop + 14, dayNameStyle)
  drawStyledText(ctx, names[1], columns[1], dayNamesTop + 14, { ...dayNameStyle, alpha: 0.75 })

  const maxFigureWidth = 112
  const figures = rows.flatMap(({ now, then }) => [now, then])
  // All figures share the size that fits the widest one, so that the rows stay comparable. The
  // limit of 112 also keeps the middle free for the names: on a tall card the columns are 208
  // apart, which leaves at least 96 units between the figures.
  const figureFont = displayFont(fittingFontSize(ctx, figures, maxFigureWidth, size.figure, displayFont))
  rows.forEach((row, index) => {
    const rowTop = dayNamesTop + dayNamesHeight + index * size.rowHeight
    ctx.fillStyle = hexToRgba(palette.accent, 0.3)
    // The line is one unit thick, but never thinner than a pixel. At half a pixel per unit, it
    // becomes 2 units.
    ctx.fillRect(contentLeft, rowTop, contentWidth, Math.max(1, 1 / toPixels(1)))
    drawRow(ctx, row, rowTop, columns, size, figureFont, palette)
  })
}

function drawRow(
  ctx: Context, { name, now: todaysFigure, then: otherFigure, more: isHigherToday, change }: DayCompareRow, top: number,
  columns: Columns, size: typeof sizes.tall, figureFont: string, { accent, light }: ShareThemeColors,
) {
  // The baseline of the name, with the change one line below it. In a tall row, that is 42 and 61
  // units below the top, and the figures stand on 62.16, about level with the change.
  const middle = top + (size.rowHeight - size.rowGap) / 2
  const figureBaseline = middle + 0.36 * size.figure
  drawStyledText(ctx, todaysFigure, columns[0], figureBaseline, { font: figureFont, colour: light })
  drawStyledText(ctx, otherFigure, columns[1], figureBaseline, { font: figureFont, colour: light, alpha: 0.6 })

  drawStyledText(ctx, name, centreX, middle, { font: textFont(size.name, 600), colour: accent })
  // Only a higher value today is emphasized. An equal or lower one is drawn lighter and fainter.
  const [fontWeight, alpha] = isHigherToday ? [600, 1] : [400, 0.75]
  const changeStyle = { font: textFont(size.change, fontWeight), colour: light, alpha }
  drawStyledText(ctx, change, centreX, middle + size.lineHeight, changeStyle)
}
