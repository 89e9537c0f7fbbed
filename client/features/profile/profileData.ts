import { storeToRefs } from 'pinia'
import { computed, onMounted } from 'vue'
import { ignoreApiError } from '@/core/faults'
import { useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useSocialStore } from '@/stores/social'

/** Under the reader's name: how others find them, and since when they read here. */
export function useHandle() {
  const { t } = useTranslate()
  const { me } = storeToRefs(useAuthStore())
  return computed(() => {
    const { username = '', createdAt } = me.value ?? {}
    const joined = createdAt ? new Date(createdAt) : new Date()
    return t('profile.handle', { username, year: joined.getFullYear() })
  })
}

/** What home knows of the reader. Mostly it is there already. */
export function useHomeData() {
  const library = useLibraryStore()
  const { home, reading } = storeToRefs(library)
  const load = () => { library.loadHome().catch(ignoreApiError) }
  onMounted(() => { if (!home.value) load() })
  useAutoRefetch(load)
  return { home, reading: computed(() => reading.value[0]) }
}

/** How many friends there are, asked for each time: requests are answered on other pages. */
export function useFriendsCount() {
  const social = useSocialStore()
  const load = () => { social.load().catch(ignoreApiError) }
  onMounted(load)
  useAutoRefetch(load)
  return computed(() => social.overview?.friendsCount ?? null)
}
