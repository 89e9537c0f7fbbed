import { computed, onMounted, ref, shallowRef } from 'vue'
import type { Id, ReadShare, YearTogether } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError, logUnexpectedError } from '@/core/logErrors'
import type { MessageKey } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { socialErrorKey } from '@/utils/social/socialTexts'

interface Shared {
  /** Finished read to share. */
  readId?: Id
  /** Friend whose year together is shared, if there is no `readId`. */
  partnerId?: Id
  year?: number
}

const loadRead = (id: Id) => call('GET /social/reads/:id/share', { params: { id } })

/** Data for sharing a book read together, and the year with the same friend. */
export function useBuddyShare({ readId, partnerId, year }: Shared) {
  const read = shallowRef<ReadShare | null>(null)
  const together = shallowRef<YearTogether | null>(null)
  const fault = ref<MessageKey>()
  const mode = ref<'book' | 'year'>(readId ? 'book' : 'year')
  /** True until both requests have ended. */
  const loading = ref(true)

  async function load() {
    fault.value = undefined
    loading.value = true
    await loadBoth().finally(() => { loading.value = false })
  }

  async function loadBoth() {
    try {
      if (readId) read.value = await loadRead(readId)
      const userId = read.value?.readers.find(({ me }) => !me)?.person.id ?? partnerId
      const query = { year: year ?? read.value?.year ?? new Date().getFullYear() }
      if (userId) together.value = await call('GET /social/together/:userId', { params: { userId }, query })
    } catch (error) {
      logUnexpectedError(error)
      fault.value = socialErrorKey(error)
      return
    }
    // The latest book is optional, so ignore errors.
    const latest = together.value?.latestReadId
    if (!read.value && latest) read.value = await loadRead(latest).catch(ignoreApiError) ?? null
  }
  onMounted(load)
  useAutoRefetch(() => fault.value && load())

  const nothingYet = computed(() => !readId && together.value?.books === 0 ? together.value : null)
  return { read, together, fault, loading, mode, nothingYet, load }
}
