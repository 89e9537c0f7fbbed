import type { CoverArt } from '@/utils/covers/coverArt'
import { coverMotifs, type MotifShape } from '@/utils/covers/coverMotifs'
import { coverBox } from '@/utils/covers/drawCoverArt'
import { escapeXml } from '@/utils/texts/escapeXml'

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

function texts({ lines, squeeze, author }: CoverArt): string {
  const { title, author: foot } = coverBox
  const narrowed = ` textLength="${title.maxWidth}" lengthAdjust="spacingAndGlyphs"`
  const rows = lines.map((line, i) =>
    `<text x="${title.x}" y="${title.y + i * title.lineHeight}" font-size="${title.size}"${squeeze[i] ? narrowed : ''}>${escapeXml(line)}</text>`)
  return `${rows.join('')}<text x="${foot.x}" y="${foot.y}" font-size="${foot.size}">${escapeXml(author)}</text>`
}

const light = (id: string) => `<linearGradient id="${id}" x2="1" y2="1"><stop stop-color="#fff" stop-opacity=".2"/>`
  + '<stop offset=".5" stop-color="#fff" stop-opacity="0"/><stop offset="1" stop-opacity=".22"/></linearGradient>'
  + `<path d="M0 0H100V150H0Z" fill="url(#${id})"/><path d="M0 0H${coverBox.spineWidth}V150H0Z" fill-opacity=".12"/>`
