/*
 * Combines the account from the auth store, the home data and a share record from the server into
 * one model for the share picture. The request for that record starts as soon as the composable is
 * called, and a failure goes to the UI store. `card` is derived from these sources, the locale and
 * the chosen `content`, so it follows a change in any of them.
 */
import { storeToRefs } from 'pinia'
import { computed, ref } from 'vue'
import type { Book } from '@contract/records'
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

  const { value: publicData, load } = serverRecord(() => call('GET /me/share'))
  load().catch(ui.apiError)

  /** Null until the covers have loaded. */
  const hasCovers = computed(() => publicData.value && publicData.value.covers.length > 0)
  const content = ref<'text' | 'covers'>('covers')

  // The count is used twice: formatted for the locale as `value`, and raw by the callers to let
  // `t` choose between singular and plural.
  const figure = (count: number, label: string) => ({ value: formatCount(count, locale.value), label })

  const card = computed<ProfileCard | null>(() => {
    // All three sources arrive independently, so the card stays null until the last one is there.
    if (!me.value || !publicData.value || !home.value) return null
    const { books, pages, covers } = publicData.value
    const streak = home.value.today.currentStreak
    return {
      name: me.value.displayName,
      handle: handle.value,
      avatarUrl: me.value.avatarUrl,
      covers: content.value === 'covers' ? covers.map(coverOf) : [],
      figures: [
        figure(books, t('profileShare.books', books)),
        figure(pages, t('profileShare.pages', pages)),
        figure(streak, t('profileShare.streak', streak)),
      ],
    }
  })

  return { card, hasCovers, content }
}

/**
 * Names the first author alone. For an empty author list, `author` is undefined instead of an
 * error.
 */
const coverOf = ({ title, authors, coverUrl }: Book) => ({ title, author: authors[0]?.name, coverUrl })
