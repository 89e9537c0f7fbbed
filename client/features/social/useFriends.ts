import { storeToRefs } from 'pinia'
import { computed, watch } from 'vue'
import { useSocialStore } from '@/stores/social'
import { useLoadFault } from './useLoadFault'

/** The reader's friends, asked for whenever they are about to be shown. Those known from before are there at once. */
export function useFriends(wanted: () => boolean = () => true) {
  const social = useSocialStore()
  const { friends, friendsFailed } = storeToRefs(social)

  const loadFailed = useLoadFault(friends)
  const load = () => social.loadFriends().catch(loadFailed)
  watch(wanted, isWanted => { if (isWanted) void load() }, { immediate: true })

  return { friends, failed: computed(() => friendsFailed.value && !friends.value), load }
}
