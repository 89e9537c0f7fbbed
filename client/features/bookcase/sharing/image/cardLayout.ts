import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { caseAspectRatio } from '@/utils/bookcase/bookcaseGeometry'

/** Width of the image in design units. */
const unitsAcross = 214

/** Space beside the cases and texts. */
export const cardMargin = 14
const caseGap = 8
/** Space for the logo above the cases, and for the numbers of books, pages and hours below them. */
const headHeight = 40
const footerHeight = 64
const maxCaseWidths = { story: 212.5, otherFormats: 170 }

export interface CaseBounds {
  x: number
  y: number
  width: number
}

export const unitOf = (width: number) => width / unitsAcross

/** Positions a number of cases in the image, as large as possible. */
export function layoutCases(format: ShareFormat, count: number): CaseBounds[] {
  const image = shareFormats[format]
  const unit = unitOf(image.width)
  const area: CaseArea = {
    width: image.width - 2 * cardMargin * unit,
    height: image.height - (headHeight + footerHeight) * unit,
    maxCaseWidth: (format === 'story' ? maxCaseWidths.story : maxCaseWidths.otherFormats) * unit,
  }

  const { columns, rows, gap, caseWidth } = chooseGrid(area, count, unit)
  const [stepX, stepY] = [caseWidth + gap, caseWidth * caseAspectRatio + gap]
  const [gridWidth, gridHeight] = [columns * stepX - gap, rows * stepY - gap]
  const left = (image.width - gridWidth) / 2
  const top = headHeight * unit + (area.height - gridHeight) / 2
  return Array.from({ length: count }, (_, index) => ({
    x: left + index % columns * stepX,
    y: top + Math.floor(index / columns) * stepY,
    width: caseWidth,
  }))
}

/** Part of the image for the cases, in pixels. */
interface CaseArea {
  width: number
  height: number
  maxCaseWidth: number
}

function chooseGrid(area: CaseArea, caseCount: number, unit: number) {
  const usualGrid = fitGrid(area, caseCount, usualColumns(caseCount), caseGap * unit)
  const hasTinyCases = usualGrid.caseWidth < usualGrid.gap
  if (!hasTinyCases) return usualGrid
  const columnsThatFillArea = Math.ceil(Math.sqrt(caseCount * caseAspectRatio * area.width / area.height))
  const narrowGap = unit
  return fitGrid(area, caseCount, columnsThatFillArea, narrowGap)
}

function usualColumns(caseCount: number): number {
  if (caseCount <= 1) return 1
  return caseCount <= 4 ? 2 : 3
}

function fitGrid(area: CaseArea, caseCount: number, columns: number, gap: number) {
  const rows = Math.ceil(caseCount / columns)
  const widthPerCase = (area.width - gap * (columns - 1)) / columns
  const heightPerCase = (area.height - gap * (rows - 1)) / rows
  return { columns, rows, gap, caseWidth: Math.min(widthPerCase, heightPerCase / caseAspectRatio, area.maxCaseWidth) }
}
