import { storeToRefs } from 'pinia'
import { onMounted } from 'vue'
import { ignoreApiError } from '@/core/faults'
import { useLiveStream } from '@/core/liveStream'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSocialStore } from '@/stores/social'
import { useLoadErrorHandler } from '../useLoadErrorHandler'

/** All that friends ask and read, kept fresh while it is shown. What is known from the last visit is there at once. */
export function useBuddyPage() {
  const social = useSocialStore()
  const { overview, failed } = storeToRefs(social)

  const loadFailed = useLoadErrorHandler(overview)
  const load = () => social.load().catch(loadFailed)
  onMounted(load)
  const refresh = () => { social.load().catch(ignoreApiError) }
  useAutoRefetch(refresh)
  useLiveStream({ update: refresh })

  return { overview, failed, load }
}
