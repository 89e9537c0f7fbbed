import type { Locale } from '@contract/keys'
import { joinNames } from '@/utils/texts/joinNames'
import { formatCount } from '@/utils/texts/numbers'
import type { ChartBar } from './BarChart.vue'

/** Describes a chart for screen readers. Columns without values are left out. */
export const describeBars = (bars: readonly ChartBar[], locale: Locale) => bars
  .filter(({ values }) => values.some(Boolean))
  .map(({ name, label, values }) =>
    `${name ?? label}: ${joinNames(values.map(value => formatCount(value, locale)), locale)}`)
  .join(', ')
