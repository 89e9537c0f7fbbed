import type { ExclusionBox } from './background'
import type { Context } from './canvas'

/** Splits a text into figures and words. 1,234 and 12:30 are one figure each. */
export const splitFigureRuns = (text: string): string[] => text.split(/(\d+(?:[.,:/]\d+)*)/).filter(Boolean)

const isFigure = (run: string) => /^\d/.test(run)
const isDisplayFace = (font: string) => /cormorant/i.test(font) && !/\bmanrope\b/i.test(font)
const fontSize = (font: string) => Number(/([\d.]+)px/.exec(font)?.[1] ?? 16)

/** Prepares the context of a card: records its texts, and sets figures in the text font. */
export function textRecordingContext(ctx: Context, boxes: ExclusionBox[]): Context {
  setFiguresInTextFace(ctx)
  recordTextBoxes(ctx, boxes)
  return ctx
}

/** Records the areas of all texts drawn from now on, so that decoration can avoid them. */
export function recordTextBoxes(ctx: Context, boxes: ExclusionBox[]) {
  const fill = ctx.fillText.bind(ctx)
  ctx.fillText = (text, x, y, ...maxWidth) => {
    const { width } = ctx.measureText(text)
    boxes.push(onSurface(ctx, x - width * partBeforeAnchor(ctx.textAlign), y, width))
    fill(text, x, y, ...maxWidth)
  }
}

/** Draws figures in serif titles with the text font from now on, since serif figures differ in height. */
export function setFiguresInTextFace(ctx: Context) {
  const measure = ctx.measureText.bind(ctx)
  const fill = ctx.fillText.bind(ctx)

  const needsFigureFont = (text: string) => isDisplayFace(ctx.font) && /\d/.test(text)

  /** Calls `visit` for each run of a text, with its font set. */
  function eachRun(text: string, visit: (run: string) => void) {
    const words = ctx.font
    const figures = `500 ${(0.86 * fontSize(words)).toFixed(2)}px Manrope, sans-serif`
    for (const run of splitFigureRuns(text)) {
      ctx.font = isFigure(run) ? figures : words
      visit(run)
    }
    ctx.font = words
  }

  ctx.measureText = text => {
    const metrics = measure(text)
    if (!needsFigureFont(text)) return metrics
    let width = 0
    eachRun(text, run => { width += measure(run).width })
    return Object.defineProperty(metrics, 'width', { value: width })
  }

  ctx.fillText = (text, x, y, ...maxWidth) => {
    if (!needsFigureFont(text)) return fill(text, x, y, ...maxWidth)
    const align = ctx.textAlign
    let pen = x - ctx.measureText(text).width * partBeforeAnchor(align)
    ctx.textAlign = 'left'
    eachRun(text, run => {
      fill(run, pen, y)
      pen += measure(run).width
    })
    ctx.textAlign = align
  }
}

function partBeforeAnchor(align: CanvasTextAlign): number {
  if (align === 'center') return 0.5
  return align === 'right' || align === 'end' ? 1 : 0
}

/** Distance from the top of a text to its baseline, relative to the font size. */
const partAboveBaseline: Record<CanvasTextBaseline, number> = {
  top: 0, hanging: 0, middle: 0.5, alphabetic: 0.8, bottom: 1, ideographic: 1,
}

function onSurface(ctx: Context, left: number, y: number, width: number): ExclusionBox {
  const size = fontSize(ctx.font)
  const top = y - partAboveBaseline[ctx.textBaseline] * size
  return boxOnSurface(ctx, left, top, width, 1.05 * size)
}

/** Converts an area to pixels, regardless of the scale of the context. */
export function boxOnSurface(ctx: Context, x: number, y: number, w: number, h: number): ExclusionBox {
  const { a, d, e, f } = ctx.getTransform()
  return { x: x * a + e, y: y * d + f, w: w * a, h: h * d }
}
