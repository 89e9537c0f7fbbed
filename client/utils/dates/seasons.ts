import type { Season } from '@contract/keys'
import { seasonOfMonth as seasonOfMonthText } from '@contract/seasons'
import type { MessageKey } from '@/locales/keys'
import { monthKey } from './days'

/** Season of a date, or of a text that begins with year and month. */
export const seasonOfMonth = (date: Date | string): Season =>
  seasonOfMonthText(typeof date === 'string' ? date : monthKey(date))

export const seasonImages: Record<Season, string> = {
  winter: '/img/winter.jpg',
  spring: '/img/lente.jpg',
  summer: '/img/zomer.jpg',
  autumn: '/img/herfst.jpg',
}

/** Alternative texts of the pictures. */
export const seasonAltKeys: Record<Season, MessageKey> = {
  winter: 'season.alt.winter',
  spring: 'season.alt.spring',
  summer: 'season.alt.summer',
  autumn: 'season.alt.autumn',
}
