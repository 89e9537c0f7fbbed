import type { ChartBar } from '@/components/chart/BarChart.vue'
import { lastNonZeroIndex } from '@/utils/stats/figures'

type LabelledCount = Pick<ChartBar, 'label' | 'name'> & { count: number }

/** Returns a bar for each count. The latest bar above zero is highlighted, and empty bars have no number. */
export function barsFromCounts(counts: readonly LabelledCount[]): ChartBar[] {
  const latestIndex = lastNonZeroIndex(counts.map(({ count }) => count))
  const defaultText = undefined // The chart shows the count.
  return counts.map(({ count, ...names }, index) => ({
    ...names,
    values: [count],
    top: count > 0 ? defaultText : '',
    colors: [index === latestIndex ? 'var(--brand)' : 'var(--pri)'],
  }))
}
