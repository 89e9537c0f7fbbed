import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { centre, drawRule } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, rotateAbout, svgToImage } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingSize, fitTextLines } from '@/components/share/engine/text'
import { left, width, wordsOf, drawText, type BlockContext, type CardBlock } from '../body/blockContext'

/** Content that replaces the progress in the image of a finished challenge. */
export interface CardFinish {
  /** SVG of the earned badge or stamp. */
  svg: string
  /** Whether it is a stamp, which is drawn on paper and slightly rotated. */
  stamp: boolean
  /** Date on which it was finished, or an empty text. */
  date: string
  /** One to three figures. */
  figures: { value: string, label: string }[]
}

/** Draws a title on at most two lines. */
export function titleBlock(
  title: string, { ctx, palette: { light }, factor }: BlockContext, align: 'left' | 'center' = 'left',
): CardBlock {
  const size = fittingSize(ctx, wordsOf(title), width, 48 * factor, displayFont)
  const font = displayFont(size)
  ctx.font = font
  const lines = fitTextLines(ctx, title, 2, width)
  return {
    height: lines.length * size * 1.05,
    paint(top) {
      lines.forEach((line, i) => {
        const y = top + (0.82 + i * 1.05) * size
        drawText(ctx, line, align === 'left' ? left : centre, y, { font, colour: light, align })
      })
    },
  }
}

export function titleWithDate(title: string, date: string, sheet: BlockContext): CardBlock {
  const { ctx, palette: { accent }, factor } = sheet
  const words = titleBlock(title, sheet, 'center')
  const size = 18 * factor
  return {
    height: words.height + 6 + size,
    async paint(top) {
      await words.paint(top)
      drawText(ctx, date, centre, top + words.height + 6 + 0.85 * size, { font: textFont(size), colour: accent, align: 'center' })
    },
  }
}

export function medallion({ svg, stamp }: CardFinish, { ctx, palette: { accent }, factor }: BlockContext): CardBlock {
  const size = 168 * factor
  return {
    height: size + 12,
    async paint(top) {
      const picture = await svgToImage(svg)
      const middle = top + 6 + size / 2
      fillDisc(ctx, centre, middle, size / 2 + 6, hexToRgba(accent, 0.25))
      fillDisc(ctx, centre, middle, size / 2, badgeDiscColor)

      const side = size * (stamp ? 96 / 112 : 116 / 136)
      ctx.save()
      if (stamp) {
        rotateAbout(ctx, centre, middle, -8)
        ctx.globalCompositeOperation = 'multiply'
      }
      ctx.drawImage(picture, centre - side / 2, middle - side / 2, side, side)
      ctx.restore()
    },
  }
}

interface Place {
  book: number
  x: number
  y: number
  turn: number
}

/** Positions of one, two or three covers, from back to front. */
const fans: Place[][] = [
  [{ book: 0, x: 76.5, y: 0, turn: 0 }],
  [{ book: 0, x: 40, y: 6, turn: -6 }, { book: 1, x: 113, y: 6, turn: 6 }],
  [{ book: 1, x: 12, y: 12, turn: -9 }, { book: 2, x: 141, y: 12, turn: 9 }, { book: 0, x: 76.5, y: 0, turn: 0 }],
]

export function coverFan(covers: readonly ShareCoverBook[], { ctx, factor }: BlockContext): CardBlock {
  const start = centre - 112.5 * factor
  return {
    height: 126 * factor,
    async paint(top) {
      for (const { book, x, y, turn } of fans[Math.min(covers.length, fans.length) - 1] ?? []) {
        const cover = covers[book]
        if (!cover) continue
        await drawBookCover(ctx, cover, start + x * factor, top + y * factor, 72 * factor, {
          rotate: turn, radius: 4.5 * factor, shadow: true,
        })
      }
    },
  }
}

/** Draws a row with room for four covers. */
export function coverRow(covers: readonly ShareCoverBook[], { ctx, palette, factor }: BlockContext): CardBlock {
  const size = 69 * factor
  return {
    height: 12 + 1.5 * size,
    async paint(top) {
      drawRule(ctx, top, palette)
      for (const [i, cover] of covers.slice(0, 4).entries()) {
        await drawBookCover(ctx, cover, left + i * (width - size) / 3, top + 12, size, { radius: 4.5, shadow: true })
      }
    },
  }
}

export function figureRow({ figures }: CardFinish, { ctx, palette: { light }, factor }: BlockContext): CardBlock {
  const [valueSize, labelSize] = [36 * factor, 18 * factor]
  const [valueFont, labelFont] = [displayFont(valueSize), textFont(labelSize)]
  const widthOf = (text: string, font: string) => {
    ctx.font = font
    return ctx.measureText(text).width
  }
  return {
    height: valueSize + labelSize + 4,
    paint(top) {
      const widths = figures.map(({ value, label }) => Math.max(widthOf(value, valueFont), widthOf(label, labelFont)))
      const free = width - widths.reduce((sum, each) => sum + each, 0)
      const alone = figures.length === 1
      let x = alone ? left + free / 2 : left
      figures.forEach(({ value, label }, i) => {
        drawText(ctx, value, x, top + 0.85 * valueSize, { font: valueFont, colour: light })
        drawText(ctx, label, x, top + valueSize + 2 + 0.85 * labelSize, { font: labelFont, colour: light })
        x += (widths[i] ?? 0) + free / Math.max(1, figures.length - 1)
      })
    },
  }
}
