import { storeToRefs } from 'pinia'
import { computed, ref, watch } from 'vue'
import type { Id } from '@contract/records'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSocialStore } from '@/stores/social'
import { useLoadErrorHandler } from './useLoadErrorHandler'

/** The reader's friends. Cached ones are shown while they are requested again. */
export function useFriends(wanted: () => boolean = () => true) {
  const social = useSocialStore()
  const { friends, friendsFailed } = storeToRefs(social)

  const loadFailed = useLoadErrorHandler(friends)
  const load = () => social.loadFriends().catch(loadFailed)
  watch(wanted, isWanted => { if (isWanted) void load() }, { immediate: true })
  const refresh = () => { if (wanted()) social.loadFriends().catch(ignoreApiError) }
  useAutoRefetch(refresh)
  useLiveStream({ update: refresh })

  return { friends, failed: computed(() => friendsFailed.value && !friends.value), load }
}

/** Ids of chosen friends, in order. People who are no longer friends are left out. */
export function useChosenFriendIds(before: Id[] = []) {
  const { friends } = storeToRefs(useSocialStore())
  const chosen = ref(before)
  watch(friends, now => {
    if (now) chosen.value = chosen.value.filter(id => now.some(({ person }) => person.id === id))
  })
  return chosen
}
