import { computed, ref } from 'vue'
import type { Author, Id } from '@contract/records'
import { apiRequest } from '@/core/api'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { useUiStore } from '@/stores/ui'

type Following = Pick<Author, 'following' | 'notify'>

/** An author as the reader sees them, and whether the reader follows them. */
export function useAuthor(id: Id) {
  const ui = useUiStore()
  const path = `/authors/${encodeURIComponent(id)}`
  const author = ref<Author | null>(null)
  const failed = ref(false)

  async function load() {
    failed.value = false
    try {
      author.value = await apiRequest<Author>(path)
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  const flags = computed<Following>({
    get: () => ({ following: !!author.value?.following, notify: !!author.value?.notify }),
    set: next => { if (author.value) Object.assign(author.value, next) },
  })
  const changes = new OptimisticSequencer<Following>()
  const inOrder = oneByOne()

  async function follow(wanted: Following) {
    const hadAlerts = flags.value.notify
    try {
      await patchOptimistically(changes, flags, wanted, () =>
        inOrder(() => apiRequest<Following>(`${path}/follow`, { method: 'PUT', body: wanted })))
      if (flags.value.notify && !hadAlerts) ui.toast('find.author.notifyOnToast', 'info', { name: author.value?.name })
    } catch (error) {
      ui.apiError(error)
    }
  }

  /** Whoever isn't followed sends no alerts. */
  function toggleFollowing() {
    const { following, notify } = flags.value
    return follow({ following: !following, notify: notify && !following })
  }

  /** Alerts come only from authors who are followed; without them the reader goes on following. */
  function toggleAlerts() {
    const { following, notify } = flags.value
    return follow({ following: following || !notify, notify: !notify })
  }

  return { author, failed, load, toggleFollowing, toggleAlerts }
}
