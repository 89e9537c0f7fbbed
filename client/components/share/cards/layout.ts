import type { Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import { designWidth } from '../engine/formats'
import { drawStyledText } from '../engine/text'
import type { ShareThemeColors } from '../engine/themes'

/** Horizontal centre, top and bottom of a card's content, in design units. */
export const centreX = designWidth / 2
export const contentTop = 58
export const contentBottom = (height: number) => height - 18

/** Returns equal gaps above, between and below the blocks of a card. Blocks without height don't count. */
export function evenGap(blocks: readonly number[], height: number): number {
  const present = blocks.filter(block => block > 0)
  const usedHeight = present.reduce((sum, block) => sum + block, 0)
  return (contentBottom(height) - contentTop - usedHeight) / (present.length + 1)
}

/** Width of thin lines, which must be at least one pixel. */
export const ruleWidth = (ctx: Context) => Math.max(1 / ctx.getTransform().a, 1.5)

export function drawRule(ctx: Context, y: number, { to }: ShareThemeColors) {
  ctx.fillStyle = to
  ctx.fillRect(24, y, 312, ruleWidth(ctx))
}

export function drawFigureWithCaption(
  ctx: Context, { light, accent }: ShareThemeColors, x: number,
  value: { text: string, y: number, size: number }, caption: { text: string, y: number },
) {
  drawStyledText(ctx, value.text, x, value.y, { font: displayFont(value.size), colour: light })
  drawStyledText(ctx, caption.text, x, caption.y, { font: textFont(15), colour: accent })
}
