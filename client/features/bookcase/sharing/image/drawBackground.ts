import { paintEveningSky, drawSparkle } from '@/components/share/engine/background'
import { fillDisc, hexToRgba, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import type { ShareThemeColors } from '@/components/share/engine/themes'
import { unitOf } from './cardLayout'

/** Draws the night sky around the bookcase. The stars are always the same. */
export function drawBackground(ctx: Context, width: number, height: number, colours: ShareThemeColors) {
  const { accent } = colours
  paintEveningSky(ctx, width, height, colours)

  const unit = unitOf(width)
  const isAtTextHeight = (y: number) => y < 38 * unit || y > height - 58 * unit

  const random = seededRandom(11)
  for (let star = 0; star < 8; star++) {
    const [x, y] = [random() * width, random() * height]
    const size = (0.025 + random() * 0.035) * width
    const alpha = 0.45 + random() * 0.35
    if (!isAtTextHeight(y)) drawSparkle(ctx, x, y, size, hexToRgba(accent, alpha))
  }
  for (let dot = 0; dot < 12; dot++) {
    const alpha = 0.35 + random() * 0.25
    const [x, y] = [random() * width, random() * height]
    const radius = (0.004 + random() * 0.004) * width
    if (!isAtTextHeight(y)) fillDisc(ctx, x, y, radius, hexToRgba(accent, alpha))
  }

  const frameWidth = Math.max(2, unit)
  roundedRectPath(ctx, frameWidth / 2, frameWidth / 2, width - frameWidth, height - frameWidth, 0.056 * width)
  ctx.strokeStyle = hexToRgba(accent, 0.3)
  ctx.lineWidth = frameWidth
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
