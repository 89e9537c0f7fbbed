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
  /** Friend for the year-together card, if there is no `readId`. */
  partnerId?: Id
  year?: number
}

const loadRead = (id: Id) => call('GET /social/reads/:id/share', { params: { id } })
const loadYearTogether = (userId: Id, year: number) =>
  call('GET /social/together/:userId', { params: { userId }, query: { year } })

/** Data for sharing a book read together, and the year with the same friend. */
export function useBuddyShare({ readId, partnerId, year }: ShareSource) {
  const read = shallowRef<ReadShare | null>(null)
  const yearTogether = shallowRef<YearTogether | null>(null)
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
      const friendInRead = read.value?.readers.find(({ me }) => !me)?.person
      const friendId = friendInRead?.id ?? partnerId
      const chosenYear = year ?? read.value?.year ?? new Date().getFullYear()
      if (friendId) yearTogether.value = await loadYearTogether(friendId, chosenYear)
    } catch (error) {
      logUnexpectedError(error)
      errorKey.value = socialErrorKey(error)
      return
    }
    if (!read.value) await loadLatestRead()
  }

  /** Loads the latest book of the year. It is optional, so errors are ignored. */
  async function loadLatestRead() {
    const latestReadId = yearTogether.value?.latestReadId
    if (latestReadId) read.value = await loadRead(latestReadId).catch(ignoreApiError) ?? null
  }
  onMounted(load)
  useAutoRefetch(() => errorKey.value && load())

  const emptyYear = computed(() => !readId && yearTogether.value?.books === 0 ? yearTogether.value : null)
  return { read, yearTogether, errorKey, loading, mode, emptyYear, load }
}
