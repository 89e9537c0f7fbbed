import { paintEveningSky, drawSparkle } from '@/components/share/engine/background'
import { fillDisc, hexToRgba, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import type { ShareThemeColors } from '@/components/share/engine/themes'
import { unitOf } from './cardLayout'

/** Draws the night sky around the bookcase. The stars are always the same. */
export function drawBackground(ctx: Context, width: number, height: number, colours: ShareThemeColors) {
  const { accent } = colours
  paintEveningSky(ctx, width, height, colours)

  const unit = unitOf(width)
  /** Whether a position is at the height of the texts. */
  const isAmongWords = (y: number) => y < 38 * unit || y > height - 58 * unit

  const draw = drawsFrom(11)
  for (let star = 0; star < 8; star++) {
    const [x, y, size, alpha] = [draw() * width, draw() * height, 0.025 + draw() * 0.035, 0.45 + draw() * 0.35]
    if (!isAmongWords(y)) drawSparkle(ctx, x, y, size * width, hexToRgba(accent, alpha))
  }
  for (let dot = 0; dot < 12; dot++) {
    const [alpha, x, y, radius] = [0.35 + draw() * 0.25, draw() * width, draw() * height, 0.004 + draw() * 0.004]
    if (!isAmongWords(y)) fillDisc(ctx, x, y, radius * width, hexToRgba(accent, alpha))
  }

  const line = Math.max(2, unit)
  roundedRectPath(ctx, line / 2, line / 2, width - line, height - line, 0.056 * width)
  ctx.strokeStyle = hexToRgba(accent, 0.3)
  ctx.lineWidth = line
  ctx.stroke()
}

/** Seeded pseudo-random numbers between 0 and 1. */
function drawsFrom(seed: number) {
  const modulus = 2147483647
  let state = seed
  return () => {
    state = state * 16807 % modulus
    return state / modulus
  }
}
