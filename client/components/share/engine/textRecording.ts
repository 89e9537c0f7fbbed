import { hasRightToLeftWords } from '@/utils/texts/isolateBidi'
import type { ExclusionBox } from './background'
import type { Context } from './canvas'

/** Splits a text into numbers and the words between them. 1,234 and 12:30 are one number each. */
export const splitFigureRuns = (text: string): string[] => text.split(/(\d+(?:[.,:/]\d+)*)/).filter(Boolean)

const isNumber = (textPart: string) => /^\d/.test(textPart)
const isDisplayFace = (font: string) => /cormorant/i.test(font) && !/\bmanrope\b/i.test(font)
const fontSize = (font: string) => Number(/([\d.]+)px/.exec(font)?.[1] ?? 16)

/** Prepares the context of a card: records its texts, and draws digits in the text font. */
export function textRecordingContext(ctx: Context, boxes: ExclusionBox[]): Context {
  setTextFontForDigits(ctx)
  recordTextBoxes(ctx, boxes)
  return ctx
}

/** Records the areas of all texts drawn from now on, so that decoration can avoid them. */
export function recordTextBoxes(ctx: Context, boxes: ExclusionBox[]) {
  const originalFillText = ctx.fillText.bind(ctx)
  ctx.fillText = (text, x, y, ...maxWidth) => {
    const { width } = ctx.measureText(text)
    const size = fontSize(ctx.font)
    const left = x - width * fractionLeftOfAnchor(ctx.textAlign)
    const top = y - fractionAboveAnchor[ctx.textBaseline] * size
    boxes.push(boxInPixels(ctx, left, top, width, 1.05 * size))
    originalFillText(text, x, y, ...maxWidth)
  }
}

/** Lets the context draw digits in serif titles with the text font, since serif digits differ in height. */
export function setTextFontForDigits(ctx: Context) {
  const originalMeasureText = ctx.measureText.bind(ctx)
  const originalFillText = ctx.fillText.bind(ctx)

  const needsTwoFonts = (text: string) => isDisplayFace(ctx.font) && /\d/.test(text)

  ctx.measureText = text => {
    const metrics = originalMeasureText(text)
    if (!needsTwoFonts(text)) return metrics
    let width = 0
    forEachPartInItsFont(ctx, text, part => { width += originalMeasureText(part).width })
    return Object.defineProperty(metrics, 'width', { value: width })
  }

  ctx.fillText = (text, x, y, ...maxWidth) => {
    if (!needsTwoFonts(text)) return originalFillText(text, x, y, ...maxWidth)
    const align = ctx.textAlign
    let partX = x - ctx.measureText(text).width * fractionLeftOfAnchor(align)
    ctx.textAlign = 'left'
    forEachPartInItsFont(ctx, text, part => {
      originalFillText(part, partX, y)
      partX += originalMeasureText(part).width
    })
    ctx.textAlign = align
  }
}

/**
 * Calls a function for each number and for the words between them, after setting the font of that part.
 * A text with right-to-left words stays whole, since only the browser can put its words and numbers in order.
 * All of it then uses the text font, because serif digits differ in height.
 */
function forEachPartInItsFont(ctx: Context, text: string, callback: (part: string) => void) {
  const wordFont = ctx.font
  if (hasRightToLeftWords(text)) {
    ctx.font = wordFont.replace(/"?Cormorant Garamond"?/i, 'Manrope')
    callback(text)
    ctx.font = wordFont
    return
  }
  const numberSize = (0.86 * fontSize(wordFont)).toFixed(2)
  const numberFont = `500 ${numberSize}px Manrope, sans-serif`
  const numbersAndWords = splitFigureRuns(text)
  for (const part of numbersAndWords) {
    ctx.font = isNumber(part) ? numberFont : wordFont
    callback(part)
  }
  ctx.font = wordFont
}

/** Returns which fraction of a text is to the left of its x coordinate. */
function fractionLeftOfAnchor(align: CanvasTextAlign): number {
  if (align === 'center') return 0.5
  return align === 'right' || align === 'end' ? 1 : 0
}

/** Distance from the top of a text to its y coordinate, relative to the font size. */
const fractionAboveAnchor: Record<CanvasTextBaseline, number> = {
  top: 0, hanging: 0, middle: 0.5, alphabetic: 0.8, bottom: 1, ideographic: 1,
}

/** Converts an area to pixels, regardless of the scale of the context. */
export function boxInPixels(ctx: Context, x: number, y: number, w: number, h: number): ExclusionBox {
  const { a, d, e, f } = ctx.getTransform()
  return { x: x * a + e, y: y * d + f, w: w * a, h: h * d }
}
