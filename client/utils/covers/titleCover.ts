import { generatedCoverColours, fnv1a32 } from '@contract/colours'
import type { Colour } from '@contract/records'
import { escapeXml } from '../texts/escapeXml'
import { textWidth } from '../texts/textWidth'
import { wrapWords } from '../texts/wrapWords'

export interface TitleCoverStyle {
  motif: 'rose' | 'moon' | 'hill'
  bg: Colour
  /** Colour of the motif. */
  mark: Colour
  /** Colour of the frame and the texts. */
  ink: Colour
}

const coloursByBackground: Record<typeof generatedCoverColours[number], Omit<TitleCoverStyle, 'bg'>> = {
  '#F4E1D8': { motif: 'rose', mark: '#C98F86', ink: '#7A3B3B' },
  '#E9DCC3': { motif: 'moon', mark: '#A98558', ink: '#4A3326' },
  '#24312C': { motif: 'moon', mark: '#6E8F7C', ink: '#E8D9B0' },
  '#CFD8CF': { motif: 'rose', mark: '#7F9A87', ink: '#26382E' },
  '#C9B27C': { motif: 'hill', mark: '#8C6A2F', ink: '#2E2412' },
  '#F9D1AD': { motif: 'rose', mark: '#C9795A', ink: '#5A2A1E' },
  '#4E1218': { motif: 'hill', mark: '#9E3A40', ink: '#F6D9C0' },
  '#3D4A58': { motif: 'hill', mark: '#8AA0B4', ink: '#F1E6D6' },
}

export const titleCoverStyles: readonly TitleCoverStyle[] = generatedCoverColours.map(bg =>
  ({ bg, ...coloursByBackground[bg] }))

/** Style of the generated cover for a title, the same on every device. */
export const coverStyleForTitle = (title: string) =>
  titleCoverStyles[fnv1a32(title) % titleCoverStyles.length] as TitleCoverStyle

/** Splits a title into at most three lines. Words are never cut, and the rest of a long title is left out. */
export function coverTitleLines(title: string, maxCharacters = 12): string[] {
  const lines = wrapWords(title, line => line.length <= maxCharacters)
  const [firstLine = '', secondLine = '', thirdLine] = lines
  return lines.length > 3 ? [firstLine, secondLine, `${thirdLine}…`] : lines
}

const motifs: Record<TitleCoverStyle['motif'], (style: TitleCoverStyle) => string> = {
  rose: ({ bg, mark }) => `<circle cx="50" cy="104" r="17" fill="${mark}"/>`
    + `<circle cx="50" cy="104" r="9" fill="none" stroke="${bg}" stroke-width="2"/>`
    + `<path d="M50 121V141M50 136Q39 136 35 126M50 139Q61 139 65 129" fill="none" stroke="${mark}" stroke-width="2.5"/>`,
  moon: ({ bg, mark }) => `<circle cx="50" cy="102" r="20" fill="${mark}"/><circle cx="59" cy="96" r="17" fill="${bg}"/>`
    + `<path d="M18 135H82" stroke="${mark}" stroke-width="2"/>`,
  hill: ({ mark }) => `<path d="M7 143V118C18 104 30 106 42 113C56 121 70 98 93 96V143Z" fill="${mark}"/>`
    + `<circle cx="68" cy="90" r="8" fill="${mark}"/>`,
}

const typeface = 'Georgia, serif'
/** Width inside the frame. */
const maxTextWidth = 84

/** Returns the font size, reduced if the widest text would leave the frame. */
function fittingSize(texts: readonly string[], size: number): number {
  const widest = Math.max(...texts.map(text => textWidth(text, `${size}px ${typeface}`)))
  return widest > maxTextWidth ? Number((size * maxTextWidth / widest).toFixed(1)) : size
}

/** Content of an SVG of 100 by 150 with the generated cover of a book. */
export function titleCoverMarkup(title: string, author?: string | null): string {
  const style = coverStyleForTitle(title)
  const { bg, ink, motif } = style
  const lines = coverTitleLines(title)
  const firstLineY = lines.length === 3 ? 26 : 34
  const lineHeight = 17
  const titleSize = fittingSize(lines, 15)
  const textMarkup = (text: string, y: number, size: number) =>
    `<text x="50" y="${y}" font-size="${size}">${escapeXml(text)}</text>`

  return `<path d="M0 0H100V150H0Z" fill="${bg}"/>`
    + motifs[motif](style)
    + `<path d="M5 5H95V145H5Z" fill="none" stroke="${ink}" stroke-opacity=".45"/>`
    + `<g font-family="${typeface}" text-anchor="middle" fill="${ink}">`
    + lines.map((line, index) => textMarkup(line, firstLineY + lineHeight * index, titleSize)).join('')
    + (author ? textMarkup(author, firstLineY + lineHeight * lines.length, fittingSize([author], 7)) : '')
    + '</g>'
}

/** Complete SVG of a generated cover, for drawing it on a canvas. */
export const titleCoverSvg = (title: string, author: string | null | undefined, width: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${width * 1.5}" viewBox="0 0 100 150">`
  + `${titleCoverMarkup(title, author)}</svg>`
