import { computed, onMounted, ref, shallowRef } from 'vue'
import type { Id, ReadShare, YearTogether } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError, logUnexpectedError } from '@/core/faults'
import type { MessageKey } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { socialErrorKey } from '@/utils/social/socialTexts'

interface Shared {
  /** A read that is finished, or ... */
  readId?: Id
  /** ... a friend, with whom much may have been read. */
  partnerId?: Id
  year?: number
}

const loadRead = (id: Id) => call('GET /social/reads/:id/share', { params: { id } })

/** What was read together: one book, and the whole year with the same friend. */
export function useBuddyShare({ readId, partnerId, year }: Shared) {
  const read = shallowRef<ReadShare | null>(null)
  const together = shallowRef<YearTogether | null>(null)
  const fault = ref<MessageKey>()
  const mode = ref<'book' | 'year'>(readId ? 'book' : 'year')
  /** Of book and year, one may be on its way. */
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
    // The latest book is only another thing to share: the year does without.
    const latest = together.value?.latestReadId
    if (!read.value && latest) read.value = await loadRead(latest).catch(ignoreApiError) ?? null
  }
  onMounted(load)
  useAutoRefetch(() => fault.value && load())

  const nothingYet = computed(() => !readId && together.value?.books === 0 ? together.value : null)
  return { read, together, fault, loading, mode, nothingYet, load }
}
