import type { CoverArt } from '@/utils/covers/coverArt'
import { coverMotifs, type MotifShape } from '@/utils/covers/coverMotifs'
import { coverBox, coverFont } from '@/utils/covers/drawCoverArt'
import { escapeXml } from '@/utils/texts/escapeXml'
import { textWidth } from '@/utils/texts/textWidth'

/**
 * Content of an SVG of 100 by 150 with a generated cover. As a single string, it renders much faster than separate
 * elements, which matters for the fifteen books of a case.
 */
export function spineCoverMarkup(art: CoverArt, lightId: string | null): string {
  const { frame } = coverBox
  return `<path d="M0 0H100V150H0Z" fill="${art.bg}"/>`
    + `<rect x="${frame.x}" y="${frame.y}" width="${frame.width}" height="${frame.height}" fill="none" stroke="${art.ink}" stroke-opacity="${frame.opacity}"/>`
    + coverMotifs[art.motif].map(shape => drawn(shape, art[shape.color])).join('')
    + `<g fill="${art.ink}" text-anchor="middle">${texts(art)}</g>`
    + (lightId ? light(lightId) : '')
}

function drawn({ path, paint, width = 2, round }: MotifShape, colour: string): string {
  const look = paint === 'fill'
    ? `fill="${colour}"`
    : `fill="none" stroke="${colour}" stroke-width="${width}"${round ? ' stroke-linecap="round"' : ''}`
  return `<path d="${path}" ${look}/>`
}

function texts({ lines, author }: CoverArt): string {
  const { title, author: foot } = coverBox
  return lines.map((line, i) => fittedText(line, title, title.y + i * title.lineHeight)).join('')
    + fittedText(author, foot, foot.y)
}

/** Narrows a text that is too wide, as the canvas does for shared images. */
function fittedText(text: string, { x, size, maxWidth }: typeof coverBox['title' | 'author'], y: number): string {
  const isTooWide = textWidth(text, coverFont(size)) > maxWidth
  const narrowed = isTooWide ? ` textLength="${maxWidth}" lengthAdjust="spacingAndGlyphs"` : ''
  return `<text x="${x}" y="${y}" font-size="${size}"${narrowed}>${escapeXml(text)}</text>`
}

const light = (id: string) => `<linearGradient id="${id}" x2="1" y2="1"><stop stop-color="#fff" stop-opacity=".2"/>`
  + '<stop offset=".5" stop-color="#fff" stop-opacity="0"/><stop offset="1" stop-opacity=".22"/></linearGradient>'
  + `<path d="M0 0H100V150H0Z" fill="url(#${id})"/><path d="M0 0H${coverBox.spineWidth}V150H0Z" fill-opacity=".12"/>`
