import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { caseAspectRatio } from '@/utils/bookcaseGeometry'

/** The picture is this many design units wide. */
const unitsAcross = 214

const margin = 14
const gap = 8
/** What logo and figures take from the height. */
const head = 40
const foot = 64

export interface CasePlace {
  x: number
  y: number
  width: number
}

export const unitOf = (width: number) => width / unitsAcross

/** Where each of a number of cases stands in the picture, as large as they all can be. */
export function placeCases(format: ShareFormat, count: number): CasePlace[] {
  const size = shareFormats[format]
  const unit = unitOf(size.width)
  const free = { width: size.width - 2 * margin * unit, height: size.height - (head + foot) * unit }

  const columns = count <= 1 ? 1 : count <= 4 ? 2 : 3
  const rows = Math.ceil(count / columns)
  const widest = (format === 'story' ? 212.5 : 170) * unit
  const width = Math.min(
    (free.width - gap * unit * (columns - 1)) / columns,
    (free.height - gap * unit * (rows - 1)) / rows / caseAspectRatio,
    widest,
  )
  const height = width * caseAspectRatio

  const left = (size.width - columns * width - (columns - 1) * gap * unit) / 2
  const top = head * unit + (free.height - rows * height - (rows - 1) * gap * unit) / 2
  return Array.from({ length: count }, (_, index) => ({
    x: left + index % columns * (width + gap * unit),
    y: top + Math.floor(index / columns) * (height + gap * unit),
    width,
  }))
}
