import type { ShareFormat } from '@/components/share/engine/formats'
import type { ShareThemeId } from '@/components/share/engine/themes'
import { barsBlock, detailBlock, drawStackedCard, figuresBlock, type DetailRow, type Figure } from './blocks'

export interface AllTimeShareModel {
  label?: string
  title: string
  figures: Figure[]
  /** Oldest first. */
  years: { label: string, value: number }[]
  rows: DetailRow[]
  /** Whether to show the rows. */
  details: boolean
}

const titleSizes = { tall: 51, middle: 42, short: 34 }
const sizes = {
  tall: { figures: 32, bars: 170, barsAboveRows: 120, row: 39 },
  middle: { figures: 28, bars: 110, barsAboveRows: 64, row: 28 },
  short: { figures: 28, bars: 80, barsAboveRows: 44, row: 28 },
}

export const drawAllTimeStatsCard = (
  model: AllTimeShareModel, format: ShareFormat, theme: ShareThemeId, scale: number,
) => drawStackedCard({ ...model, format, theme, scale }, titleSizes, context => {
  const { figures, bars, barsAboveRows, row } = sizes[context.shape]
  const blocks = [figuresBlock(context, model.figures, figures)]

  const latestYears = model.years.slice(-7).map(({ label, value }) =>
    ({ label, values: [value], top: value ? String(value) : '' }))
  if (latestYears.length) {
    const chartHeight = model.details ? barsAboveRows : bars
    blocks.push(barsBlock(context, latestYears, { chartHeight, highlightedIndex: latestYears.length - 1 }))
  }

  if (model.details) {
    model.rows.forEach((detail, index) => blocks.push(detailBlock(context, detail, row, index === 0)))
  }
  return blocks
})
