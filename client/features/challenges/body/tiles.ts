import { ruleWidth } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, roundedRectPath } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingSize, wrapTextLines } from '@/components/share/engine/text'
import { left, width, wordsOf, drawText, type BlockContext, type CardBlock } from './blockContext'
import type { LettersBody, SwatchesBody } from './cardBody'

const gap = 6

export function letterGrid(tiles: LettersBody['tiles'], { ctx, palette, factor, keepFree }: BlockContext): CardBlock {
  const columns = 6
  const [w, h] = [(width - gap * (columns - 1)) / columns, 45 * factor]
  const rows = Math.ceil(tiles.length / columns)
  return {
    height: rows * h + (rows - 1) * gap,
    paint(top) {
      tiles.forEach(({ text, done }, i) => {
        const x = left + i % columns * (w + gap)
        const y = top + Math.floor(i / columns) * (h + gap)
        keepFree(x, y, w, h)
        roundedRectPath(ctx, x, y, w, h, 9)
        if (done) {
          ctx.fillStyle = palette.accent
          ctx.fill()
        } else {
          ctx.strokeStyle = hexToRgba(palette.accent, 0.35)
          ctx.lineWidth = ruleWidth(ctx)
          ctx.stroke()
        }
        drawText(ctx, text, x + w / 2, y + h / 2 + 1, {
          font: displayFont(30 * factor), align: 'center', middle: true,
          ...(done ? { colour: palette.from } : { colour: palette.light, alpha: 0.55 }),
        })
      })
    },
  }
}

/** Draws tiles of colours, with their names below, or of genres, with their names inside. */
export function swatches(tiles: SwatchesBody['tiles'], { ctx, palette, factor, keepFree }: BlockContext): CardBlock {
  const columns = tiles.length <= 10 ? 5 : 4
  const w = (width - gap * (columns - 1)) / columns
  const named = tiles.some(({ hex }) => !hex)
  const h = (named ? 54 : 90) * factor
  const caption = named ? 0 : 19.5 * factor
  const rows = Math.ceil(tiles.length / columns)
  const rowGap = 12 * factor
  const captionSize = fittingSize(ctx, tiles.map(({ name }) => name), w, 13.5 * factor, textFont)

  function paintTile({ name, hex, done }: SwatchesBody['tiles'][number], x: number, y: number) {
    const [centre, middle] = [x + w / 2, y + h / 2]
    keepFree(x, y, w, h)
    roundedRectPath(ctx, x, y, w, h, 6)
    if (done) {
      ctx.fillStyle = hex ?? palette.accent
      ctx.fill()
    }
    ctx.strokeStyle = done ? hexToRgba(palette.light, 0.25) : hexToRgba(palette.accent, 0.35)
    ctx.lineWidth = ruleWidth(ctx)
    ctx.stroke()
    if (!done && hex) {
      fillDisc(ctx, centre, middle, 9 * factor, hex)
      ctx.strokeStyle = hexToRgba(palette.light, 0.4)
      ctx.stroke()
    }
    if (!named) {
      drawText(ctx, name, centre, y + h + 16 * factor, {
        font: textFont(captionSize), colour: palette.light, align: 'center',
      })
      return
    }
    const fontOf = (size: number) => textFont(size, 600)
    const font = fontOf(fittingSize(ctx, wordsOf(name), w - 8, 12 * factor, fontOf))
    ctx.font = font
    const lines = wrapTextLines(ctx, name, w - 8).slice(0, 2)
    lines.forEach((line, i) => {
      drawText(ctx, line, centre, middle + (i - (lines.length - 1) / 2) * 14 * factor, {
        font, colour: done ? palette.from : palette.light, align: 'center', middle: true,
      })
    })
  }

  return {
    height: rows * (h + caption) + (rows - 1) * rowGap,
    paint(top) {
      tiles.forEach((tile, i) => {
        ctx.save()
        ctx.globalAlpha *= tile.done ? 1 : 0.6
        paintTile(tile, left + i % columns * (w + gap), top + Math.floor(i / columns) * (h + caption + rowGap))
        ctx.restore()
      })
    },
  }
}
