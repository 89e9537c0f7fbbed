import { wordsAndSpaces } from '@/utils/texts/wrapWords'
import type { Context } from '../engine/canvas'
import { textFont } from '../engine/fonts'
import { drawEllipsizedText } from '../engine/text'
import { creamText } from '../engine/themes'

/** Part of a text. Numbers are bold. */
export interface RichTextSegment {
  text: string
  bold?: boolean
}

interface Piece extends RichTextSegment {
  font: string
  width: number
}

const isSpace = ({ text }: Piece) => !text.trim()

export function wrapRichText(
  ctx: Context, segments: readonly RichTextSegment[], width: number, size: number, weight = 500,
) {
  let line: Piece[] = []
  let lineWidth = 0
  const lines = [line]
  for (const piece of measurePieces(ctx, segments, size, weight)) {
    const isTooWide = lineWidth + piece.width > width
    if (isTooWide && line.length && !isSpace(piece)) {
      line = []
      lineWidth = 0
      lines.push(line)
    }
    const isLeadingSpace = isSpace(piece) && !line.length
    if (isLeadingSpace) continue
    line.push(piece)
    lineWidth += piece.width
  }
  return lines.map(withoutTrailingSpace).filter(({ length }) => length > 0).map(joinPieces)
}

const withoutTrailingSpace = (line: readonly Piece[]) => line.slice(0, line.findLastIndex(piece => !isSpace(piece)) + 1)

/** Joins neighbouring pieces with the same style, so that right-to-left words keep their order. */
function joinPieces(line: readonly Piece[]): Piece[] {
  const joined: Piece[] = []
  for (const piece of line) {
    const previous = joined.at(-1)
    if (previous?.font === piece.font) {
      previous.text += piece.text
      previous.width += piece.width
    } else joined.push({ ...piece })
  }
  return joined
}

function measurePieces(ctx: Context, segments: readonly RichTextSegment[], size: number, weight: number): Piece[] {
  return segments.flatMap(({ text, bold }) => {
    const font = textFont(size, bold ? 600 : weight)
    ctx.font = font
    return wordsAndSpaces(text).map(part => ({ text: part, bold, font, width: ctx.measureText(part).width }))
  })
}

const maxLines = 4
const minRelativeSize = 0.75

/** Reduces the font size until the whole text fits, but not below a minimum. */
export function fittingTextSize(ctx: Context, segments: readonly RichTextSegment[], width: number, fullSize: number) {
  let size = fullSize
  const isTooLong = () => wrapRichText(ctx, segments, width, size).length > maxLines
  while (size > minRelativeSize * fullSize && isTooLong()) size -= 0.25
  return size
}

/** Shortens a quote to whole words that fit into a number of lines, and adds quotation marks. */
export function shortenQuote(ctx: Context, quote: string, width: number, size: number, maxLines: number): string {
  const words = wordsAndSpaces(quote)
  const wordCount = words.length
  const shortened = () => `“${words.join('')}${words.length < wordCount ? '…' : ''}”`
  const isTooLong = () => wrapRichText(ctx, [{ text: shortened() }], width, size).length > maxLines
  while (words.length > 1 && isTooLong()) removeLastWord(words)
  return shortened()
}

const endsWithLetter = /[\p{L}\p{N}]$/u

/** Removes words and spaces until the text ends with a letter or digit, so that no comma precedes the ellipsis. */
function removeLastWord(words: string[]) {
  do words.pop()
  while (words.length > 1 && !endsWithLetter.test(words.at(-1) ?? ''))
}

/** Draws a text with bold parts, and returns its height. The line height is relative to the font size. */
export function drawRichText(
  ctx: Context, segments: readonly RichTextSegment[], x: number, y: number,
  { width, size, lineHeight, boldColour }: { width: number, size: number, lineHeight: number, boldColour: string },
): number {
  const lines = wrapRichText(ctx, segments, width, size).slice(0, maxLines)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  const spaceAboveText = (lineHeight - 1) / 2
  lines.forEach((line, i) => {
    const pieceY = y + (i * lineHeight + spaceAboveText) * size
    let pieceX = x
    for (const { text, font, bold, width: pieceWidth } of line) {
      drawEllipsizedText(ctx, text, pieceX, pieceY, width, { font, colour: bold ? boldColour : creamText })
      pieceX += pieceWidth
    }
  })
  return lines.length * size * lineHeight
}
