import type { ChartBar } from '@/components/chart/BarChart.vue'
import { lastNonZeroIndex } from '@/utils/stats/figures'

type Counted = Pick<ChartBar, 'label' | 'name'> & { count: number }

/** One bar a count. The latest that counts something stands out, and nothing stands above an empty one. */
export function barsFromCounts(counted: readonly Counted[]): ChartBar[] {
  const latest = lastNonZeroIndex(counted.map(({ count }) => count))
  return counted.map(({ count, ...names }, index) => ({
    ...names,
    values: [count],
    top: count ? undefined : '',
    colors: [index === latest ? 'var(--brand)' : 'var(--pri)'],
  }))
}
