import { storeToRefs } from 'pinia'
import { computed, ref } from 'vue'
import { call } from '@/core/call'
import { useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { formatCount } from '@/utils/texts/numbers'
import { useHandle, useHomeData } from '../profileData'
import type { ProfileCard } from './profileCard'

/** Share image of the reader's profile, with public books only. */
export function useShareProfile() {
  const { t, locale } = useTranslate()
  const ui = useUiStore()
  const { me } = storeToRefs(useAuthStore())
  const handle = useHandle()
  const { home } = useHomeData()

  const shared = serverRecord(() => call('GET /me/share'))
  shared.load().catch(ui.apiError)

  /** Null until it has loaded. */
  const hasCovers = computed(() => shared.value.value && shared.value.value.covers.length > 0)
  const content = ref<'text' | 'covers'>('covers')

  const card = computed<ProfileCard | null>(() => {
    if (!me.value || !shared.value.value || !home.value) return null
    const { books, pages, covers } = shared.value.value
    const streak = home.value.today.currentStreak
    const figure = (count: number, label: string) => ({ n: formatCount(count, locale.value), label })
    return {
      name: me.value.displayName,
      handle: handle.value,
      avatarUrl: me.value.avatarUrl,
      covers: content.value === 'text'
        ? []
        : covers.map(({ title, authors, coverUrl }) => ({ title, author: authors[0]?.name, coverUrl })),
      figures: [
        figure(books, t('profileShare.books', books)),
        figure(pages, t('profileShare.pages', pages)),
        figure(streak, t('profileShare.streak', streak)),
      ],
    }
  })

  return { card, hasCovers, content }
}
