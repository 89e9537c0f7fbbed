/*
 * Connects the friends page to the social store, which holds the data, so this composable only
 * decides when to load and how errors are handled.
 */
import { storeToRefs } from 'pinia'
import { onMounted } from 'vue'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSocialStore } from '@/stores/social'
import { useLoadErrorHandler } from '../useLoadErrorHandler'

/** Data of the friends page, updated while it is open. Cached data is shown first. */
export function useBuddyPage() {
  const social = useSocialStore()
  const { overview, failed } = storeToRefs(social)

  const handleLoadError = useLoadErrorHandler(overview)
  const load = () => social.load().catch(handleLoadError)
  onMounted(load)
  // Background updates drop their errors, whereas the first load and a repeated one pass them to
  // handleLoadError.
  const refresh = () => { social.load().catch(ignoreApiError) }
  useAutoRefetch(refresh)
  useLiveStream({ update: refresh })

  return { overview, failed, load }
}
