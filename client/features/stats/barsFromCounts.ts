import type { ChartBar } from '@/components/chart/BarChart.vue'
import { lastNonZeroIndex } from '@/utils/stats/figures'

type LabelledCount = Pick<ChartBar, 'label' | 'name'> & { count: number }

/** Returns a bar for each count. The latest bar above zero is highlighted, and empty bars have no number. */
export function barsFromCounts(counts: readonly LabelledCount[]): ChartBar[] {
  const latestIndex = lastNonZeroIndex(counts.map(({ count }) => count))
  return counts.map(({ count, ...names }, index) => {
    const textAboveBar = count > 0 ? undefined : '' // If undefined, the chart shows the count.
    const colour = index === latestIndex ? 'var(--brand)' : 'var(--pri)'
    return { ...names, values: [count], top: textAboveBar, colors: [colour] }
  })
}
