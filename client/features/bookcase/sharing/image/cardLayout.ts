import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { caseAspectRatio } from '@/utils/bookcase/bookcaseGeometry'

/** Width of the image in design units. */
const unitsAcross = 214

const margin = 14
const gap = 8
/** Height of the logo and of the figures. */
const head = 40
const foot = 64

export interface CaseBounds {
  x: number
  y: number
  width: number
}

export const unitOf = (width: number) => width / unitsAcross

interface Grid {
  columns: number
  /** Gap between cases in pixels. */
  gap: number
  width: number
}

/** Positions a number of cases in the image, as large as possible. */
export function layoutCases(format: ShareFormat, count: number): CaseBounds[] {
  const size = shareFormats[format]
  const unit = unitOf(size.width)
  const free = { width: size.width - 2 * margin * unit, height: size.height - (head + foot) * unit }
  const rowsOf = (columns: number) => Math.ceil(count / columns)
  const gridOf = (columns: number, gap: number): Grid => ({
    columns,
    gap,
    width: Math.min(
      (free.width - gap * (columns - 1)) / columns,
      (free.height - gap * (rowsOf(columns) - 1)) / rowsOf(columns) / caseAspectRatio,
      (format === 'story' ? 212.5 : 170) * unit,
    ),
  })

  let grid = gridOf(count <= 1 ? 1 : count <= 4 ? 2 : 3, gap * unit)
  // With hundreds of cases, the gaps would need all the space, so reduce them.
  if (grid.width < grid.gap) {
    grid = gridOf(Math.ceil(Math.sqrt(count * caseAspectRatio * free.width / free.height)), unit)
  }

  const [across, down] = [grid.width + grid.gap, grid.width * caseAspectRatio + grid.gap]
  const left = (size.width - grid.columns * across + grid.gap) / 2
  const top = head * unit + (free.height - rowsOf(grid.columns) * down + grid.gap) / 2
  return Array.from({ length: count }, (_, index) => ({
    x: left + index % grid.columns * across,
    y: top + Math.floor(index / grid.columns) * down,
    width: grid.width,
  }))
}
