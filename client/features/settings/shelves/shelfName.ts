/*
 * Gives a shelf's display text: a custom shelf's own name, otherwise a translated label.
 */
import type { ShelfLevel } from '@contract/records'
import type { useTranslate } from '@/i18n'

export const shelfName = ({ key, name }: ShelfLevel, t: ReturnType<typeof useTranslate>['t']): string =>
  key === 'custom' ? name ?? '' : t(`kast.tabs.${key}`)
