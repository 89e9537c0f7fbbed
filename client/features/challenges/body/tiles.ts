/*
 * Lays out tiles in rows for letters and for colours or genres. Both grids derive the tile width
 * from the number of columns and the height from the scale, so that tiles fill the content width
 * in each format. Every tile reserves its own area before it is drawn, which keeps stars off it.
 * Finished tiles are filled and open ones outlined. In swatch grids, the kind of tile also decides
 * its height and where its name goes.
 */
import { ruleWidth } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, roundedRectPath } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingFontSize, wrapTextLines } from '@/components/share/engine/text'
import { contentLeft, contentWidth, wordsOf, drawText, type BlockContext, type CardBlock } from './blockContext'
import type { LettersBody, SwatchesBody } from './cardBody'

const gap = 6
/**
 * With a content width of 312, six columns are 47 wide, five 57.6 and four 73.5.
 */
const columnWidth = (columns: number) => (contentWidth - gap * (columns - 1)) / columns

export function letterGrid(tiles: LettersBody['tiles'], { ctx, palette, scale, keepFreeOfStars }: BlockContext): CardBlock {
  const columns = 6
  // An incomplete last row counts in full: 26 letters need 5 rows, with 2 letters in the last.
  const rows = Math.ceil(tiles.length / columns)
  const [tileWidth, tileHeight] = [columnWidth(columns), 45 * scale]

  function drawTile({ text: letter, done }: LettersBody['tiles'][number], left: number, top: number) {
    keepFreeOfStars(left, top, tileWidth, tileHeight)
    roundedRectPath(ctx, left, top, tileWidth, tileHeight, 9)
    if (done) {
      ctx.fillStyle = palette.accent
      ctx.fill()
    } else {
      ctx.strokeStyle = hexToRgba(palette.accent, 0.35)
      ctx.lineWidth = ruleWidth(ctx)
      ctx.stroke()
    }
    // Dark text is needed on the filled accent colour, light text on the open tile.
    const { from: darkColour, light } = palette
    const [colour, alpha] = done ? [darkColour, 1] : [light, 0.55]
    drawText(ctx, letter, left + tileWidth / 2, top + tileHeight / 2 + 1, {
      font: displayFont(30 * scale), colour, alpha, align: 'center', baseline: 'middle',
    })
  }

  return {
    height: rows * tileHeight + (rows - 1) * gap,
    paint(top) {
      tiles.forEach((tile, i) => {
        const [row, column] = [Math.floor(i / columns), i % columns]
        drawTile(tile, contentLeft + column * (tileWidth + gap), top + row * (tileHeight + gap))
      })
    },
  }
}

type Swatch = SwatchesBody['tiles'][number]

/** Draws tiles of colours, with their names below, or of genres, with their names inside. */
export function swatchGrid(tiles: SwatchesBody['tiles'], context: BlockContext): CardBlock {
  const { ctx, scale, keepFreeOfStars } = context
  // Ten tiles make two rows of five, while eleven make three rows of up to four wider tiles.
  const columns = tiles.length <= 10 ? 5 : 4
  const rows = Math.ceil(tiles.length / columns)
  const tileWidth = columnWidth(columns)
  // One tile without a colour is enough to put all names inside the tiles.
  const haveColours = tiles.every(({ hex }) => hex)
  const [tileHeight, captionHeight] = haveColours ? [90 * scale, 19.5 * scale] : [54 * scale, 0]
  const rowGap = 12 * scale
  // The names are fitted together, so all captions share one size.
  const captionFontSize = fittingFontSize(ctx, tiles.map(({ name }) => name), tileWidth, 13.5 * scale, textFont)

  function drawTile(tile: Swatch, left: number, top: number) {
    keepFreeOfStars(left, top, tileWidth, tileHeight)
    drawSwatch(context, tile, left, top, tileWidth, tileHeight)
    const centreX = left + tileWidth / 2
    if (haveColours) {
      const captionStyle = { font: textFont(captionFontSize), colour: context.palette.light, align: 'center' } as const
      drawText(ctx, tile.name, centreX, top + tileHeight + 16 * scale, captionStyle)
    } else {
      // Leaves a margin of 4 on both sides of the name.
      drawNameInside(context, tile, centreX, top + tileHeight / 2, tileWidth - 8)
    }
  }

  return {
    height: rows * (tileHeight + captionHeight) + (rows - 1) * rowGap,
    paint(top) {
      tiles.forEach((tile, i) => {
        const [row, column] = [Math.floor(i / columns), i % columns]
        ctx.save()
        // Multiplying keeps an opacity that the context already has. The `restore` below ends the
        // fading, otherwise each open tile would make the following ones fainter.
        ctx.globalAlpha *= tile.done ? 1 : 0.6
        drawTile(tile, contentLeft + column * (tileWidth + gap), top + row * (tileHeight + captionHeight + rowGap))
        ctx.restore()
      })
    },
  }
}

/** Draws a filled tile if it is done, otherwise an outline. Open tiles with a colour also get a dot in that colour. */
function drawSwatch(
  { ctx, palette, scale }: BlockContext, { hex: colour, done }: Swatch,
  left: number, top: number, width: number, height: number,
) {
  roundedRectPath(ctx, left, top, width, height, 6)
  if (done) {
    // Genres have no colour of their own, so finished ones get the accent colour.
    ctx.fillStyle = colour ?? palette.accent
    ctx.fill()
  }
  ctx.strokeStyle = done ? hexToRgba(palette.light, 0.25) : hexToRgba(palette.accent, 0.35)
  ctx.lineWidth = ruleWidth(ctx)
  // Filling doesn't clear the path, so this outlines the same rectangle.
  ctx.stroke()
  if (!done && colour) {
    const dotRadius = 9 * scale
    fillDisc(ctx, left + width / 2, top + height / 2, dotRadius, colour)
    ctx.strokeStyle = hexToRgba(palette.light, 0.4)
    // Strokes the current path again, so it relies on `fillDisc` leaving its circle there.
    ctx.stroke()
  }
}

function drawNameInside(
  { ctx, palette, scale }: BlockContext, { name, done }: Swatch, centreX: number, centreY: number, maxWidth: number,
) {
  const semiBoldFont = (size: number) => textFont(size, 600)
  // The size is chosen so that single words fit, since the name may be wrapped between them.
  const font = semiBoldFont(fittingFontSize(ctx, wordsOf(name), maxWidth, 12 * scale, semiBoldFont))
  // Wrapping measures with the font of the context, so it must be set first.
  ctx.font = font
  // A name gets at most two lines, and the rest is dropped.
  const lines = wrapTextLines(ctx, name, maxWidth).slice(0, 2)
  const lineHeight = 14 * scale
  // Centres the lines as a group: at scale 1, two lines lie 7 above and 7 below the centre, while
  // a single line lies on it.
  const firstLineY = centreY - (lines.length - 1) / 2 * lineHeight
  const { from: darkColour, light } = palette
  const style = { font, colour: done ? darkColour : light, align: 'center', baseline: 'middle' } as const
  lines.forEach((line, i) => drawText(ctx, line, centreX, firstLineY + i * lineHeight, style))
}
