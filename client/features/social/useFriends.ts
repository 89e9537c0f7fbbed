import { storeToRefs } from 'pinia'
import { computed, onMounted } from 'vue'
import { useSocialStore } from '@/stores/social'
import { useLoadFault } from './useLoadFault'

/** The reader's friends, asked for at each visit. Those known from the last one are there at once. */
export function useFriends() {
  const social = useSocialStore()
  const { friends, friendsFailed } = storeToRefs(social)

  const loadFailed = useLoadFault(friends)
  const load = () => social.loadFriends().catch(loadFailed)
  onMounted(load)

  return { friends, failed: computed(() => friendsFailed.value && !friends.value), load }
}
