import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import { closeStream, connectStream, onStreamRefresh } from '@/core/liveStream'
import { router } from '@/router'
import { navTabOf } from '@/router/tabs'
import { useAuthStore } from '@/stores/auth'
import { useSocialStore } from '@/stores/social'

/** Keeps the count of open invitations fresh, and live events those of the reader who is signed in. */
export function live() {
  const auth = useAuthStore()
  const social = useSocialStore()
  const readerId = () => auth.me?.id

  watch(readerId, id => {
    closeStream()
    if (id) void connectStream()
  })

  const refreshInvites = () => { if (auth.signedIn) void social.loadInvites() }
  watch([readerId, () => navTabOf(router.currentRoute.value.path)], refreshInvites, { immediate: true })
  onStreamRefresh(refreshInvites)
  useEventListener(document, 'visibilitychange', () => { if (!document.hidden) refreshInvites() })
}
