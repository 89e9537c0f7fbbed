import type { Context } from '@/components/share/engine/canvas'
import { textFont } from '@/components/share/engine/fonts'
import { drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'

// Horizontal measures of the share images, in design units.
export const contentLeft = 24
export const contentWidth = 312
export const contentRight = contentLeft + contentWidth
/** Width of headings, which may extend a little beyond the content. */
export const maxTextWidth = 320
/** Large figures begin further left than other text, so that they look aligned with it. */
export const figureLeft = 18

/** Draws the small text above the content of a slide. */
export const drawKicker = (ctx: Context, kicker: string, colour: string) =>
  drawStyledText(ctx, kicker, contentLeft, 112, { font: textFont(14, 600), colour })

/** Draws a line of text at the left edge, and shortens it if necessary. */
export const drawTextLine = (ctx: Context, text: string, baseline: number, font: string, colour: string) =>
  drawEllipsizedText(ctx, text, contentLeft, baseline, maxTextWidth, { font, colour })
