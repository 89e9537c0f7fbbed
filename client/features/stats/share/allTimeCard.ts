/*
 * Builds the card of all-time statistics as a stack of blocks: figures, a bar chart of recent
 * years, and optional detail rows. The shape of the card selects the sizes, and the shared
 * stacking code draws the result.
 */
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
  /** Whether to show `rows`. */
  details: boolean
}

const titleSizes = { tall: 51, middle: 42, short: 34 }
/**
 * Charts are lower when details are shown, to leave height for the rows.
 */
const sizes = {
  tall: { figureSize: 32, chartHeight: 170, chartHeightWithDetails: 120, imageWidth: 39 },
  middle: { figureSize: 28, chartHeight: 110, chartHeightWithDetails: 64, imageWidth: 28 },
  short: { figureSize: 28, chartHeight: 80, chartHeightWithDetails: 44, imageWidth: 28 },
}

export const drawAllTimeStatsCard = (
  model: AllTimeShareModel, format: ShareFormat, theme: ShareThemeId, scale: number,
) => drawStackedCard({ ...model, format, theme, scale }, titleSizes, context => {
  const { figureSize, chartHeight, chartHeightWithDetails, imageWidth } = sizes[context.shape]
  const { details: showDetails, rows: detailRows } = model
  const blocks = [figuresBlock(context, model.figures, figureSize)]

  // Only the last seven years fit: 2016 to 2025 becomes 2019 to 2025, with index 6 highlighted.
  // This relies on the oldest year coming first. A year with 0 books gets no number.
  const latestYears = model.years.slice(-7).map(({ label, value }) =>
    ({ label, values: [value], valueText: value ? String(value) : '' }))
  // Without years, the chart is left out entirely.
  if (latestYears.length) {
    blocks.push(barsBlock(context, latestYears, {
      chartHeight: showDetails ? chartHeightWithDetails : chartHeight,
      highlightedIndex: latestYears.length - 1,
    }))
  }

  if (showDetails) {
    detailRows.forEach((detail, index) => {
      const isFirst = index === 0
      blocks.push(detailBlock(context, detail, imageWidth, isFirst))
    })
  }
  return blocks
})
