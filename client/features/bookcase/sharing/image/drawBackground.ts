/*
 * Paints the backdrop in layers: the sky first, then the stars, then a frame along the edge, so
 * each layer lies over the one before. Sizes derive from the width of the image, which keeps the
 * proportions at any resolution. The stars come from a generator with a fixed seed, so drawing
 * again gives the same picture.
 */
import type { Colour } from '@contract/records'
import { paintEveningSky, drawSparkle } from '@/components/share/engine/background'
import { fillDisc, hexToRgba, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import type { ShareThemeColors } from '@/components/share/engine/themes'
import { unitOf } from './cardLayout'

/** Draws the night sky around the bookcase. */
export function drawBackground(ctx: Context, width: number, height: number, colours: ShareThemeColors) {
  paintEveningSky(ctx, width, height, colours)
  drawStars(ctx, width, height, colours.accent)
  drawFrame(ctx, width, height, colours.accent)
}

const [starCount, dotCount] = [8, 12]
const textHeights = { top: 38, bottom: 58 }

/** Draws large stars and small dots. They are the same in every image. */
function drawStars(ctx: Context, width: number, height: number, colour: Colour) {
  const unit = unitOf(width)
  const isAtTextHeight = (y: number) => y < textHeights.top * unit || y > height - textHeights.bottom * unit
  const random = seededRandom(11)
  // All random numbers of a star are taken before it may be skipped, so skipping one doesn't move
  // the stars and dots after it.
  for (let star = 0; star < starCount; star++) {
    const [x, y] = [random() * width, random() * height]
    const size = (0.025 + random() * 0.035) * width
    const alpha = 0.45 + random() * 0.35
    if (!isAtTextHeight(y)) drawSparkle(ctx, x, y, size, hexToRgba(colour, alpha))
  }
  for (let dot = 0; dot < dotCount; dot++) {
    const alpha = 0.35 + random() * 0.25
    const [x, y] = [random() * width, random() * height]
    const radius = (0.004 + random() * 0.004) * width
    if (!isAtTextHeight(y)) fillDisc(ctx, x, y, radius, hexToRgba(colour, alpha))
  }
}

function drawFrame(ctx: Context, width: number, height: number, colour: Colour) {
  const lineWidth = Math.max(2, unitOf(width))
  // The path is inset by half the line width, since a stroke is centred on its path and would
  // otherwise be cut off at the edge.
  roundedRectPath(ctx, lineWidth / 2, lineWidth / 2, width - lineWidth, height - lineWidth, 0.056 * width)
  ctx.strokeStyle = hexToRgba(colour, 0.3)
  ctx.lineWidth = lineWidth
  ctx.stroke()
}

/** Seeded pseudo-random numbers between 0 and 1. */
function seededRandom(seed: number) {
  const modulus = 2147483647
  let state = seed
  return () => {
    state = state * 16807 % modulus
    return state / modulus
  }
}
