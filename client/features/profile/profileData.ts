import { storeToRefs } from 'pinia'
import { computed, onMounted } from 'vue'
import { ignoreApiError } from '@/core/logErrors'
import { useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useSocialStore } from '@/stores/social'

/** Text below the reader's name: the username and the date of signing up. */
export function useHandle() {
  const { t } = useTranslate()
  const { me } = storeToRefs(useAuthStore())
  return computed(() => {
    const { username = '', createdAt } = me.value ?? {}
    const signUpDate = createdAt ? new Date(createdAt) : new Date()
    return t('profile.handle', { username, year: signUpDate.getFullYear() })
  })
}

/** Data of home, which is usually loaded already. */
export function useHomeData() {
  const library = useLibraryStore()
  const { home, reading } = storeToRefs(library)
  const load = () => { library.loadHome().catch(ignoreApiError) }
  onMounted(() => { if (!home.value) load() })
  useAutoRefetch(load)
  return { home, reading: computed(() => reading.value[0]) }
}

/** Number of friends. It is always reloaded, since requests are accepted on other pages. */
export function useFriendsCount() {
  const social = useSocialStore()
  const load = () => { social.load().catch(ignoreApiError) }
  onMounted(load)
  useAutoRefetch(load)
  return computed(() => social.overview?.friendsCount ?? null)
}
