import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { centre, drawRule } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, rotateAbout, svgToImage } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingSize, fitTextLines, measureTextWidth } from '@/components/share/engine/text'
import { contentLeft, contentWidth, wordsOf, drawText, type BlockContext, type CardBlock } from '../body/blockContext'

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

const ascentOf = (fontSize: number) => 0.85 * fontSize

/** Draws a title on at most two lines. */
export function titleBlock(
  title: string, { ctx, palette: { light }, scale }: BlockContext, align: 'left' | 'center' = 'left',
): CardBlock {
  const size = fittingSize(ctx, wordsOf(title), contentWidth, 48 * scale, displayFont)
  const lineHeight = 1.05 * size
  const font = displayFont(size)
  ctx.font = font
  const lines = fitTextLines(ctx, title, 2, contentWidth)
  const x = align === 'left' ? contentLeft : centre
  return {
    height: lines.length * lineHeight,
    paint(top) {
      const firstBaseline = top + 0.82 * size
      lines.forEach((line, i) => drawText(ctx, line, x, firstBaseline + i * lineHeight, { font, colour: light, align }))
    },
  }
}

export function titleWithDate(title: string, date: string, context: BlockContext): CardBlock {
  const { ctx, palette: { accent }, scale } = context
  const titlePart = titleBlock(title, context, 'center')
  const dateTop = titlePart.height + 6
  const dateSize = 18 * scale
  return {
    height: dateTop + dateSize,
    async paint(top) {
      await titlePart.paint(top)
      const baseline = top + dateTop + ascentOf(dateSize)
      drawText(ctx, date, centre, baseline, { font: textFont(dateSize), colour: accent, align: 'center' })
    },
  }
}

/** Draws the earned badge or stamp on a disc. */
export function medallion(
  { svg, stamp: isStamp }: CardFinish, { ctx, palette: { accent }, scale }: BlockContext,
): CardBlock {
  const discSize = 168 * scale
  const borderWidth = 6
  const imageShareOfDisc = isStamp ? 96 / 112 : 116 / 136
  const imageSize = discSize * imageShareOfDisc
  return {
    height: discSize + 2 * borderWidth,
    async paint(top) {
      const image = await svgToImage(svg)
      const middle = top + borderWidth + discSize / 2
      fillDisc(ctx, centre, middle, discSize / 2 + borderWidth, hexToRgba(accent, 0.25))
      fillDisc(ctx, centre, middle, discSize / 2, badgeDiscColor)

      ctx.save()
      if (isStamp) {
        rotateAbout(ctx, centre, middle, -8)
        ctx.globalCompositeOperation = 'multiply'
      }
      ctx.drawImage(image, centre - imageSize / 2, middle - imageSize / 2, imageSize, imageSize)
      ctx.restore()
    },
  }
}

interface FanPosition {
  /** Index of the cover. */
  cover: number
  x: number
  y: number
  degrees: number
}

/** Positions of one, two or three covers, from back to front. */
const fanPositions: FanPosition[][] = [
  [{ cover: 0, x: 76.5, y: 0, degrees: 0 }],
  [{ cover: 0, x: 40, y: 6, degrees: -6 }, { cover: 1, x: 113, y: 6, degrees: 6 }],
  [
    { cover: 1, x: 12, y: 12, degrees: -9 },
    { cover: 2, x: 141, y: 12, degrees: 9 },
    { cover: 0, x: 76.5, y: 0, degrees: 0 },
  ],
]

export function coverFan(covers: readonly ShareCoverBook[], { ctx, scale }: BlockContext): CardBlock {
  const fanWidth = 225 * scale
  const fanLeft = centre - fanWidth / 2
  const positions = fanPositions[Math.min(covers.length, fanPositions.length) - 1] ?? []
  return {
    height: 126 * scale,
    async paint(top) {
      for (const { cover: index, x, y, degrees } of positions) {
        const cover = covers[index]
        if (!cover) continue
        await drawBookCover(ctx, cover, fanLeft + x * scale, top + y * scale, 72 * scale, {
          rotate: degrees, radius: 4.5 * scale, shadow: true,
        })
      }
    },
  }
}

export function coverRow(covers: readonly ShareCoverBook[], { ctx, palette, scale }: BlockContext): CardBlock {
  const maxCovers = 4
  const coverWidth = 69 * scale
  const coverDistance = (contentWidth - coverWidth) / (maxCovers - 1)
  const coverTop = 12
  return {
    height: coverTop + 1.5 * coverWidth,
    async paint(top) {
      drawRule(ctx, top, palette)
      for (const [i, cover] of covers.slice(0, maxCovers).entries()) {
        const x = contentLeft + i * coverDistance
        await drawBookCover(ctx, cover, x, top + coverTop, coverWidth, { radius: 4.5, shadow: true })
      }
    },
  }
}

/** Draws one to three figures, spread over the width of the card. A single figure is centred. */
export function figureRow({ figures }: CardFinish, { ctx, palette: { light }, scale }: BlockContext): CardBlock {
  const [valueSize, labelSize] = [36 * scale, 18 * scale]
  const [valueFont, labelFont] = [displayFont(valueSize), textFont(labelSize)]
  return {
    height: valueSize + labelSize + 4,
    paint(top) {
      const widths = figures.map(({ value, label }) =>
        Math.max(measureTextWidth(ctx, value, valueFont), measureTextWidth(ctx, label, labelFont)))
      const freeWidth = contentWidth - widths.reduce((sum, figureWidth) => sum + figureWidth, 0)
      const gap = freeWidth / Math.max(1, figures.length - 1)
      let x = figures.length === 1 ? contentLeft + freeWidth / 2 : contentLeft
      figures.forEach(({ value, label }, i) => {
        drawText(ctx, value, x, top + ascentOf(valueSize), { font: valueFont, colour: light })
        drawText(ctx, label, x, top + valueSize + 2 + ascentOf(labelSize), { font: labelFont, colour: light })
        x += (widths[i] ?? 0) + gap
      })
    },
  }
}
