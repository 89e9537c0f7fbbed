import type { Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import { designWidth } from '../engine/formats'
import { drawStyledText } from '../engine/text'
import type { ShareThemeColors } from '../engine/themes'

/** In design units: where the line through the middle stands, and where a card's content begins and ends. */
export const centre = designWidth / 2
export const contentTop = 58
export const contentBottom = (height: number) => height - 18

/** The space above, between and below blocks that share the height of a card. Blocks of no height need none. */
export function evenGap(blocks: readonly number[], height: number): number {
  const present = blocks.filter(block => block > 0)
  const taken = present.reduce((sum, block) => sum + block, 0)
  return (contentBottom(height) - contentTop - taken) / (present.length + 1)
}

/** A hairline is never thinner than a pixel. */
export const ruleWidth = (ctx: Context) => Math.max(1 / ctx.getTransform().a, 1.5)

export function drawRule(ctx: Context, y: number, { to }: ShareThemeColors) {
  ctx.fillStyle = to
  ctx.fillRect(24, y, 312, ruleWidth(ctx))
}

/** A large figure with its caption, as they stand at the foot of a card. */
export function drawFigureWithCaption(
  ctx: Context, { light, accent }: ShareThemeColors, x: number,
  value: { text: string, y: number, size: number }, caption: { text: string, y: number },
) {
  drawStyledText(ctx, value.text, x, value.y, { font: displayFont(value.size), colour: light })
  drawStyledText(ctx, caption.text, x, caption.y, { font: textFont(15), colour: accent })
}
