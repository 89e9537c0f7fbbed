import type { Context } from '../engine/canvas'
import { textFont } from '../engine/fonts'
import { wordsAndSpaces, drawEllipsizedText } from '../engine/text'
import { creamText } from '../engine/themes'

/** A part of a text. Figures are bold. */
export interface RichTextSegment {
  text: string
  bold?: boolean
}

interface Piece extends RichTextSegment {
  font: string
  width: number
}

const isSpace = (piece: Piece | undefined) => !!piece && !piece.text.trim()

export function wrapRichText(
  ctx: Context, segments: readonly RichTextSegment[], width: number, size: number, weight = 500,
) {
  const lines: Piece[][] = [[]]
  let used = 0
  for (const piece of piecesOf(ctx, segments, size, weight)) {
    if (!isSpace(piece) && lines.at(-1)?.length && used + piece.width > width) {
      lines.push([])
      used = 0
    }
    const line = lines.at(-1)
    if (!line || (isSpace(piece) && !line.length)) continue
    line.push(piece)
    used += piece.width
  }
  for (const line of lines) while (isSpace(line.at(-1))) line.pop()
  return lines.filter(line => line.length).map(joinPieces)
}

/** Joins neighbouring pieces with the same style, so that right-to-left words keep their order. */
function joinPieces(line: readonly Piece[]): Piece[] {
  const joined: Piece[] = []
  for (const piece of line) {
    const last = joined.at(-1)
    if (last?.font === piece.font) {
      joined.splice(-1, 1, { ...last, text: last.text + piece.text, width: last.width + piece.width })
    } else joined.push(piece)
  }
  return joined
}

function piecesOf(ctx: Context, segments: readonly RichTextSegment[], size: number, weight: number): Piece[] {
  return segments.flatMap(({ text, bold }) => {
    const font = textFont(size, bold ? 600 : weight)
    ctx.font = font
    return wordsAndSpaces(text).map(part => ({ text: part, bold, font, width: ctx.measureText(part).width }))
  })
}

export interface RichTextStyle {
  width: number
  size: number
  /** Relative to the font size. */
  lineHeight: number
  boldColour: string
  maxLines?: number
}

const mostLines = 4
const leastSize = 0.75

/** Reduces the font size until the whole text fits, but not below a minimum. */
export function fittingTextSize(ctx: Context, segments: readonly RichTextSegment[], width: number, largest: number) {
  let size = largest
  while (size > leastSize * largest && wrapRichText(ctx, segments, width, size).length > mostLines) size -= 0.25
  return size
}

/** Shortens a quote to whole words that fit into a number of lines, and adds quotation marks. */
export function shortenQuote(ctx: Context, quote: string, width: number, size: number, maxLines: number): string {
  const words = wordsAndSpaces(quote)
  const marked = () => `“${words.join('')}${words.length < total ? '…' : ''}”`
  const total = words.length
  while (words.length > 1 && wrapRichText(ctx, [{ text: marked() }], width, size).length > maxLines) {
    do words.pop()
    while (words.length > 1 && !/[\p{L}\p{N}]$/u.test(words.at(-1) ?? ''))
  }
  return marked()
}

/** Draws a text with bold parts, and returns its height. */
export function drawRichText(
  ctx: Context, segments: readonly RichTextSegment[], x: number, y: number,
  { width, size, lineHeight, boldColour, maxLines = mostLines }: RichTextStyle,
): number {
  const lines = wrapRichText(ctx, segments, width, size).slice(0, maxLines)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  lines.forEach((line, i) => {
    const top = y + (i * lineHeight + (lineHeight - 1) / 2) * size
    let pen = x
    for (const piece of line) {
      drawEllipsizedText(ctx, piece.text, pen, top, width, {
        font: piece.font, colour: piece.bold ? boldColour : creamText,
      })
      pen += piece.width
    }
  })
  return lines.length * size * lineHeight
}
