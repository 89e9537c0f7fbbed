import { charactersOf } from '@contract/characters'
import { hasRightToLeftWords, isolateBidi } from '@/utils/texts/isolateBidi'
import { wrapWords } from '@/utils/texts/wrapWords'
import type { Context } from './canvas'
import { displayFont } from './fonts'

export function measureTextWidth(ctx: Context, text: string, font: string): number {
  ctx.font = font
  return ctx.measureText(text).width
}

/** Wraps a text to a width. Words that are wider get their own line. The last allowed line gets all remaining words. */
export const wrapTextLines = (ctx: Context, text: string, width: number, maxLines = Infinity): string[] =>
  keepDirection(text, wrapWords(text, line => ctx.measureText(line).width <= width, maxLines))

const firstLetterOutsideNames = /^(?:\u2068[^\u2069]*\u2069|\P{L})*(\p{L})/u

/** Marks each line with the direction of the whole text, since a line may start with a word of the other direction. */
function keepDirection(text: string, lines: string[]): string[] {
  if (!hasRightToLeftWords(text)) return lines
  const firstLetter = firstLetterOutsideNames.exec(text)?.[1] ?? ''
  const directionMark = hasRightToLeftWords(firstLetter) ? '\u200F' : '\u200E'
  return lines.map(line => directionMark + line)
}

/** Wraps a text to lines of similar width, without adding lines. */
export function balanceTextLines(ctx: Context, text: string, width: number): string[] {
  const lines = wrapTextLines(ctx, text, width)
  const narrowerLines = [0.9, 0.8, 0.7, 0.6, 0.5].map(share => wrapTextLines(ctx, text, share * width))
  return narrowerLines.findLast(({ length }) => length === lines.length) ?? lines
}

export function ellipsizeText(ctx: Context, text: string, width: number): string {
  if (ctx.measureText(text).width <= width) return text
  const characters = charactersOf(text)
  while (characters.length > 1 && ctx.measureText(`${characters.join('')}…`).width > width) characters.pop()
  return isolateBidi(`${characters.join('').trimEnd()}…`)
}

/** Shortens the names in a text until it fits, the longest first, but not the rest of the text. */
export function shortenNames(ctx: Context, text: string, names: readonly string[], width: number): string {
  const shortNames = names.map(name => ({ name, shortName: name, characters: charactersOf(name) }))
  let shortText = text
  while (ctx.measureText(shortText).width > width) {
    const [longest] = [...shortNames].sort((a, b) => b.characters.length - a.characters.length)
    if (!longest || longest.characters.length <= 1) break
    longest.characters.pop()
    longest.shortName = `${longest.characters.join('').trimEnd()}…`
    shortText = text
    for (const { name, shortName } of shortNames) shortText = shortText.replace(name, () => shortName)
  }
  return ellipsizeText(ctx, shortText, width)
}

/** Wraps a text to a maximum number of lines, and shortens the last one and overlong words. */
export function fitTextLines(ctx: Context, text: string, maxLines: number, width: number): string[] {
  return wrapTextLines(ctx, text, width, maxLines).map(line => ellipsizeText(ctx, line, width))
}

/** Returns the largest font size at which all texts fit a width. */
export function fittingFontSize(
  ctx: Context, texts: readonly string[], width: number, maxSize: number, fontOf: (size: number) => string,
): number {
  const longestWidth = (size: number) => Math.max(...texts.map(text => measureTextWidth(ctx, text, fontOf(size))))
  const fullWidth = longestWidth(maxSize)
  if (fullWidth <= width) return maxSize
  let size = maxSize * width / fullWidth
  // In Safari and Firefox, the text width isn't exactly proportional to the font size.
  for (let attempt = 0; attempt < 10 && longestWidth(size) > width; attempt++) size *= 0.99
  return size
}

export interface TextStyle {
  font: string
  colour: string
  alpha?: number
}

export function drawStyledText(
  ctx: Context, text: string, x: number, y: number, { font, colour, alpha = 1 }: TextStyle,
) {
  ctx.save()
  ctx.font = font
  ctx.fillStyle = colour
  ctx.globalAlpha *= alpha
  ctx.fillText(isolateBidi(text), x, y)
  ctx.restore()
}

export function drawEllipsizedText(ctx: Context, text: string, x: number, y: number, width: number, style: TextStyle) {
  ctx.font = style.font
  drawStyledText(ctx, ellipsizeText(ctx, text, width), x, y, style)
}

/** Draws a large figure, and reduces its size if necessary, since a shortened number would be wrong. */
export function drawFittedFigure(
  ctx: Context, figure: string, x: number, y: number, width: number, { size, colour }: { size: number, colour: string },
) {
  const reducedSize = fittingFontSize(ctx, [figure], width, size, displayFont)
  drawStyledText(ctx, figure, x, y, { font: displayFont(reducedSize), colour })
}
