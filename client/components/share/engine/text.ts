import { charactersOf } from '@contract/characters'
import { isolateBidi } from '@/utils/texts/isolateBidi'
import type { Context } from './canvas'
import { displayFont } from './fonts'

export function measureTextWidth(ctx: Context, text: string, font: string): number {
  ctx.font = font
  return ctx.measureText(text).width
}

/** Splits a text into words and spaces, but not at non-breaking ones, as in `14 %` or a French `8 820`. */
export const wordsAndSpaces = (text: string) => text.split(/([^\S\u00A0\u202F]+)/).filter(Boolean)

/** Wraps a text to a width. Words that are wider get their own line. */
export function wrapTextLines(ctx: Context, text: string, width: number): string[] {
  const lines: string[] = []
  for (const word of wordsAndSpaces(text).filter(part => part.trim())) {
    const joined = `${lines.at(-1)} ${word}`
    if (lines.length && ctx.measureText(joined).width <= width) lines.splice(-1, 1, joined)
    else lines.push(word)
  }
  return lines
}

/** Wraps a text to lines of similar width, without adding lines. */
export function balanceTextLines(ctx: Context, text: string, width: number): string[] {
  const lines = wrapTextLines(ctx, text, width)
  const narrower = [0.9, 0.8, 0.7, 0.6, 0.5].map(part => wrapTextLines(ctx, text, part * width))
  return narrower.filter(({ length }) => length === lines.length).at(-1) ?? lines
}

export function ellipsizeText(ctx: Context, text: string, width: number): string {
  if (ctx.measureText(text).width <= width) return text
  const characters = charactersOf(text)
  while (characters.length > 1 && ctx.measureText(`${characters.join('')}…`).width > width) characters.pop()
  return isolateBidi(`${characters.join('').trimEnd()}…`)
}

/** Shortens the names in a text until it fits, the longest first, but not the rest of the text. */
export function shortenNames(ctx: Context, text: string, names: readonly string[], width: number): string {
  const parts = names.map(name => ({ name, characters: charactersOf(name), cut: false }))
  const shortened = () => parts.reduce((told, { name, characters, cut }) =>
    cut ? told.replace(name, () => `${characters.join('').trimEnd()}…`) : told, text)
  let shown = text
  while (ctx.measureText(shown).width > width) {
    const [longest] = [...parts].sort((a, b) => b.characters.length - a.characters.length)
    if (!longest || longest.characters.length <= 1) break
    longest.characters.pop()
    longest.cut = true
    shown = shortened()
  }
  return ellipsizeText(ctx, shown, width)
}

/** Wraps a text to a maximum number of lines, and shortens the last one and overlong words. */
export function fitTextLines(ctx: Context, text: string, count: number, width: number): string[] {
  const lines = wrapTextLines(ctx, text, width)
  const shown = lines.length <= count ? lines : [...lines.slice(0, count - 1), lines.slice(count - 1).join(' ')]
  return shown.map(line => ellipsizeText(ctx, line, width))
}

/** Returns the largest font size at which all texts fit a width. */
export function fittingSize(
  ctx: Context, texts: readonly string[], width: number, largest: number, fontOf: (size: number) => string,
): number {
  const widestAt = (size: number) => Math.max(...texts.map(text => measureTextWidth(ctx, text, fontOf(size))))
  const widest = widestAt(largest)
  if (widest <= width) return largest
  let size = largest * width / widest
  // In Safari and Firefox, the text width isn't exactly proportional to the font size.
  for (let tries = 0; tries < 10 && widestAt(size) > width; tries++) size *= 0.99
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
  ctx.fillText(text, x, y)
  ctx.restore()
}

/** Draws a text, shortened to a width. */
export function drawEllipsizedText(ctx: Context, text: string, x: number, y: number, width: number, ink: TextStyle) {
  ctx.font = ink.font
  drawStyledText(ctx, ellipsizeText(ctx, text, width), x, y, ink)
}

/** Draws a large figure, and reduces its size if necessary, since a shortened number would be wrong. */
export function drawFittedFigure(
  ctx: Context, figure: string, x: number, y: number, width: number, { size, colour }: { size: number, colour: string },
) {
  drawStyledText(ctx, figure, x, y, { font: displayFont(fittingSize(ctx, [figure], width, size, displayFont)), colour })
}
