/*
 * Builds the parts of a challenge's share image as blocks that can be stacked. Each function works
 * out its sizes from the scale and returns a height together with a paint function, so the space
 * is known before anything is drawn and the top is chosen later. The blocks draw on one shared
 * canvas context, so settings such as a rotation must not leak from one to the next. Blocks with
 * images paint asynchronously and have to be awaited to keep the drawing order.
 */
import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { drawRule } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, rotateAbout, svgToImage } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingFontSize, fitTextLines, measureTextWidth } from '@/components/share/engine/text'
import { cardCentreX, contentLeft, contentWidth, wordsOf, drawText, type BlockContext, type CardBlock } from '../body/blockContext'

/** Content that replaces the progress in the image of a finished challenge. */
export interface CardFinish {
  /** SVG of the earned badge or stamp. */
  svg: string
  /** Whether the award is a stamp, which is drawn slightly rotated. */
  stamp: boolean
  /** Date on which the challenge was finished, or an empty string. */
  date: string
  figures: { value: string, label: string }[]
}

/**
 * Distance from the top of a line of text to its baseline, estimated as a fixed share of the font
 * size: 18 gives 15.3.
 */
const ascentOf = (fontSize: number) => 0.85 * fontSize

/** Draws a title on at most two lines. */
export function titleBlock(
  title: string, { ctx, palette: { light }, scale }: BlockContext, align: 'left' | 'center' = 'left',
): CardBlock {
  const fontSize = fittingFontSize(ctx, wordsOf(title), contentWidth, 48 * scale, displayFont)
  const lineHeight = 1.05 * fontSize
  const font = displayFont(fontSize)
  // The line breaking is passed no font, so the context must already have the title's font when
  // the lines are fitted.
  ctx.font = font
  const lines = fitTextLines(ctx, title, 2, contentWidth)
  const x = align === 'left' ? contentLeft : cardCentreX
  return {
    height: lines.length * lineHeight,
    paint(top) {
      // With a font size of 40 the lines are 42 apart, so two lines take 84 and their baselines
      // lie 32.8 and 74.8 below the top.
      const firstLineY = top + 0.82 * fontSize
      lines.forEach((line, i) => drawText(ctx, line, x, firstLineY + i * lineHeight, { font, colour: light, align }))
    },
  }
}

/**
 * Places a date under a centred title, 6 units below the title's own height. At scale 1, a
 * one-line title with a font size of 48 takes 50.4, so the block is 74.4 high and the date's
 * baseline lies 71.7 below the top.
 */
export function titleWithDate(title: string, date: string, context: BlockContext): CardBlock {
  const { ctx, palette: { accent }, scale } = context
  const centredTitle = titleBlock(title, context, 'center')
  const heightAboveDate = centredTitle.height + 6
  const dateFontSize = 18 * scale
  return {
    height: heightAboveDate + dateFontSize,
    async paint(top) {
      await centredTitle.paint(top)
      const baselineY = top + heightAboveDate + ascentOf(dateFontSize)
      drawText(ctx, date, cardCentreX, baselineY, { font: textFont(dateFontSize), colour: accent, align: 'center' })
    },
  }
}

/** Draws the earned badge or stamp on a disc. */
export function medallion({ svg, stamp: isStamp }: CardFinish, { ctx, palette, scale }: BlockContext): CardBlock {
  const discRadius = 84 * scale
  const borderWidth = 6
  const [awardSizeInDesign, discSizeInDesign] = isStamp ? [96, 112] : [116, 136]
  // The award keeps its proportion to the disc. At scale 1 the disc is 168 wide, which makes a
  // stamp 144 and a badge about 143.3 wide.
  const imageSize = 2 * discRadius * (awardSizeInDesign / discSizeInDesign)
  return {
    height: 2 * (discRadius + borderWidth),
    async paint(top) {
      // The image is loaded before anything is drawn, so a failure here leaves no empty disc
      // behind.
      const image = await svgToImage(svg)
      const centreY = top + borderWidth + discRadius
      // The larger, translucent disc goes first, so that the second disc leaves a ring as wide as
      // the border.
      fillDisc(ctx, cardCentreX, centreY, discRadius + borderWidth, hexToRgba(palette.accent, 0.25))
      fillDisc(ctx, cardCentreX, centreY, discRadius, badgeDiscColor)

      // The rotation and the blend mode apply to the stamp alone. Without restoring the context,
      // they would also change the blocks painted afterwards.
      ctx.save()
      if (isStamp) {
        rotateAbout(ctx, cardCentreX, centreY, -8)
        // Multiplying lets the disc's colour show through the light parts of the stamp, as with
        // ink on paper.
        ctx.globalCompositeOperation = 'multiply'
      }
      ctx.drawImage(image, cardCentreX - imageSize / 2, centreY - imageSize / 2, imageSize, imageSize)
      ctx.restore()
    },
  }
}

/** Positions of the covers in a fan of one, two or three, from back to front. */
const fanPositions = [
  [{ coverIndex: 0, x: 76.5, y: 0, degrees: 0 }],
  [{ coverIndex: 0, x: 40, y: 6, degrees: -6 }, { coverIndex: 1, x: 113, y: 6, degrees: 6 }],
  [
    { coverIndex: 1, x: 12, y: 12, degrees: -9 },
    { coverIndex: 2, x: 141, y: 12, degrees: 9 },
    { coverIndex: 0, x: 76.5, y: 0, degrees: 0 },
  ],
]

/**
 * Draws up to three covers as an overlapping fan. The positions are in a design 225 wide: a single
 * cover starts at 76.5 and is 72 wide, so its middle is at 112.5, the middle of the fan. Further
 * covers are ignored. Without covers nothing is drawn, but the height stays the same.
 */
export function coverFan(covers: readonly ShareCoverBook[], { ctx, scale }: BlockContext): CardBlock {
  const fanWidth = 225 * scale
  const fanLeft = cardCentreX - fanWidth / 2
  const coverWidth = 72 * scale
  const coverCount = Math.min(covers.length, fanPositions.length)
  const positions = fanPositions[coverCount - 1] ?? []
  return {
    height: 126 * scale,
    async paint(top) {
      for (const { coverIndex, x, y, degrees } of positions) {
        const cover = covers[coverIndex]
        if (!cover) continue
        // Each cover is awaited before the next one starts, since later covers lie on top. In a
        // fan of three, the first book is drawn last and ends up in front.
        await drawBookCover(ctx, cover, fanLeft + x * scale, top + y * scale, coverWidth, {
          rotate: degrees, radius: 4.5 * scale, shadow: true,
        })
      }
    },
  }
}

/**
 * Draws a rule with up to four covers below it. The spacing is always that of four covers, so the
 * fourth ends at the right edge of the content, and a shorter row stays on the left with free
 * space after it.
 */
export function coverRow(covers: readonly ShareCoverBook[], { ctx, palette, scale }: BlockContext): CardBlock {
  const maxCovers = 4
  const coverWidth = 69 * scale
  const coverHeight = 1.5 * coverWidth
  const distanceBetweenLeftEdges = (contentWidth - coverWidth) / (maxCovers - 1)
  const gapBelowRule = 12
  return {
    height: gapBelowRule + coverHeight,
    async paint(top) {
      drawRule(ctx, top, palette)
      for (const [i, cover] of covers.slice(0, maxCovers).entries()) {
        const coverLeft = contentLeft + i * distanceBetweenLeftEdges
        await drawBookCover(ctx, cover, coverLeft, top + gapBelowRule, coverWidth, { radius: 4.5, shadow: true })
      }
    },
  }
}

/** Draws one to three figures, spread over the width of the card. A single figure is centred. */
export function figureRow({ figures }: CardFinish, { ctx, palette: { light }, scale }: BlockContext): CardBlock {
  const [valueFontSize, labelFontSize] = [36 * scale, 18 * scale]
  const [valueFont, labelFont] = [displayFont(valueFontSize), textFont(labelFontSize)]
  return {
    height: valueFontSize + labelFontSize + 4,
    paint(top) {
      const measuredFigures = figures.map(({ value, label }) => {
        // A figure is as wide as the wider of its two texts, which start at the same left edge.
        const width = Math.max(measureTextWidth(ctx, value, valueFont), measureTextWidth(ctx, label, labelFont))
        return { value, label, width }
      })
      const freeWidth = contentWidth - measuredFigures.reduce((sum, { width }) => sum + width, 0)
      // The free width is shared between the gaps. With a content width of 300 and figures of 60,
      // 80 and 40, 120 is free and each gap is 60, so they start at 0, 120 and 260, and the last
      // ends at 300. The minimum of 1 avoids dividing by zero for a single figure.
      const gap = freeWidth / Math.max(1, figures.length - 1)
      const valueY = top + ascentOf(valueFontSize)
      const labelY = top + valueFontSize + 2 + ascentOf(labelFontSize)
      // A single figure has no gap to use, so half of the free width goes before it: a figure of
      // 60 in 300 starts at 120.
      let figureLeft = figures.length === 1 ? contentLeft + freeWidth / 2 : contentLeft
      for (const { value, label, width } of measuredFigures) {
        drawText(ctx, value, figureLeft, valueY, { font: valueFont, colour: light })
        drawText(ctx, label, figureLeft, labelY, { font: labelFont, colour: light })
        figureLeft += width + gap
      }
    },
  }
}
