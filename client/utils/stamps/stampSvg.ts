import { escapeXml } from '../texts/escapeXml'
import { stampDesign } from './designs'
import { noiseFilterIds, noiseFilters, ringTextPathIds, ringTextPaths, stampVariant } from './noise'

export interface StampLook {
  kind: string
  /** Whether the stamp has two rings with text between them. */
  large?: boolean
  /** Text at the top of a large stamp. */
  top?: string
  /** Text at the bottom of a large stamp, shown in capitals. */
  name?: string
  /** Whether the letters are bolder and there are sparkles between the texts. */
  ornate?: boolean
}

/** Ids of the mask that the stamp defines, and of the noise filters that it uses. */
export interface StampIds {
  mask: string
  edge: string
  specks: string
  blotches: string
}

/** Content of an SVG of 100 by 100 with a stamp: a square of ink behind a mask with the motif and the noise. */
export function stampMarkup(look: StampLook, ids: StampIds, opacity: number): string {
  const { ink, glyph } = stampDesign(look.kind)
  const rings = look.large ? largeRings(look) : ring(44, 5)
  const glyphScale = look.large ? 0.96 : 1.38
  const motif = `${rings}<g transform="translate(50 50) scale(${glyphScale}) translate(-50 -50)">${glyph}</g>`
  const square = 'd="M0 0h100v100H0z"'
  return `<mask id="${ids.mask}" maskUnits="userSpaceOnUse" x="0" y="0" width="100" height="100">`
    + `<g filter="url(#${ids.edge})">${motif}</g>`
    + `<path ${square} filter="url(#${ids.specks})"/><path ${square} filter="url(#${ids.blotches})" opacity=".45"/></mask>`
    + `<path ${square} fill="${ink}" opacity="${opacity}" mask="url(#${ids.mask})"/>`
}

export interface StampSvgOptions extends Omit<StampLook, 'kind' | 'ornate'> {
  size: number
  /** Any whole number, which selects one of the four variants. */
  seed?: number
}

/** Complete SVG of a stamp, for drawing it on a canvas. */
export function stampSvg(kind: string, { size, seed = 0, ...look }: StampSvgOptions): string {
  const ids = { mask: 'm', ...noiseFilterIds }
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 100 100">`
    + `<defs>${noiseFilters(stampVariant(seed))}${ringTextPaths}</defs>${stampMarkup({ kind, ...look }, ids, 0.92)}</svg>`
}

const ring = (radius: number, width: number) =>
  `<circle cx="50" cy="50" r="${radius}" fill="none" stroke="#fff" stroke-width="${width}"/>`

const maxFullSizeLetters = 17

function largeRings({ top = '', name = '', ornate = false }: StampLook): string {
  const [fontSize, letterSpacing] = [8.6, 1.7]
  const outline = ornate ? ' stroke="#fff" stroke-width=".7" stroke-linejoin="round"' : ''
  const textOnArc = (arcId: string, text: string) => {
    // Reduce the font size of long names, so that they fit on the arc.
    const scale = Math.min(1, maxFullSizeLetters / text.length)
    const smallerFont = ` font-size="${(fontSize * scale).toFixed(2)}" letter-spacing="${(letterSpacing * scale).toFixed(2)}"`
    return `<text${scale < 1 ? smallerFont : ''}><textPath href="#${arcId}" startOffset="50%">${escapeXml(text)}</textPath></text>`
  }
  const texts = textOnArc(ringTextPathIds.upper, top) + textOnArc(ringTextPathIds.lower, name.toUpperCase())
  return ring(46.5, 3) + ring(29.5, 1.3)
    + `<g font-family="Manrope, Arial, sans-serif" font-weight="800" font-size="${fontSize}" `
    + `letter-spacing="${letterSpacing}" text-anchor="middle" fill="#fff"${outline}>${texts}</g>`
    + (ornate ? sparkle(12.5) + sparkle(87.5) : '')
}

const sparkle = (x: number) =>
  `<path transform="translate(${x} 50)" d="M0-3.6Q.6-.6 3.6 0 .6.6 0 3.6-.6.6-3.6 0-.6-.6 0-3.6z" fill="#fff"/>`
