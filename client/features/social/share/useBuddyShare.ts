import { computed, onMounted, ref, shallowRef } from 'vue'
import type { Id, ReadShare, YearTogether } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError, logUnexpectedError } from '@/core/logErrors'
import type { MessageKey } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { socialErrorKey } from '@/utils/social/socialTexts'

interface ShareSource {
  /** Finished read to share. */
  readId?: Id
  /** Friend whose year with the reader is shared, if there is no `readId`. */
  partnerId?: Id
  year?: number
}

const loadRead = (id: Id) => call('GET /social/reads/:id/share', { params: { id } })

/** Data for sharing a book read together, and the year with the same friend. */
export function useBuddyShare({ readId, partnerId, year }: ShareSource) {
  const read = shallowRef<ReadShare | null>(null)
  const together = shallowRef<YearTogether | null>(null)
  const errorKey = ref<MessageKey>()
  const mode = ref<'book' | 'year'>(readId ? 'book' : 'year')
  /** True until both requests have ended. */
  const loading = ref(true)

  async function load() {
    errorKey.value = undefined
    loading.value = true
    await loadReadAndYear().finally(() => { loading.value = false })
  }

  async function loadReadAndYear() {
    try {
      if (readId) read.value = await loadRead(readId)
      const partner = read.value?.readers.find(({ me }) => !me)?.person
      const userId = partner?.id ?? partnerId
      const query = { year: year ?? read.value?.year ?? new Date().getFullYear() }
      if (userId) together.value = await call('GET /social/together/:userId', { params: { userId }, query })
    } catch (error) {
      logUnexpectedError(error)
      errorKey.value = socialErrorKey(error)
      return
    }
    if (!read.value) await loadLatestRead()
  }

  /** Loads the latest book of the year. It is optional, so errors are ignored. */
  async function loadLatestRead() {
    const latestReadId = together.value?.latestReadId
    if (latestReadId) read.value = await loadRead(latestReadId).catch(ignoreApiError) ?? null
  }
  onMounted(load)
  useAutoRefetch(() => errorKey.value && load())

  const emptyYear = computed(() => !readId && together.value?.books === 0 ? together.value : null)
  return { read, together, errorKey, loading, mode, emptyYear, load }
}
