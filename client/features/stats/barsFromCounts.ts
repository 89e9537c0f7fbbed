import type { ChartBar } from '@/components/chart/BarChart.vue'
import { lastNonZeroIndex } from '@/utils/stats/figures'

type Counted = Pick<ChartBar, 'label' | 'name'> & { count: number }

/** Returns a bar for each count. The latest one above zero is highlighted, and empty bars have no number above. */
export function barsFromCounts(counted: readonly Counted[]): ChartBar[] {
  const latest = lastNonZeroIndex(counted.map(({ count }) => count))
  return counted.map(({ count, ...names }, index) => ({
    ...names,
    values: [count],
    top: count ? undefined : '',
    colors: [index === latest ? 'var(--brand)' : 'var(--pri)'],
  }))
}
