import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef, watch } from 'vue'
import type { PersonMatch } from '@contract/records'
import { call } from '@/core/call'
import { latestCall } from '@/core/latest'
import { useSocialStore } from '@/stores/social'

const pause = 250

/** Looks people up while their name is typed. */
export function usePeopleSearch() {
  const social = useSocialStore()
  const text = ref('')
  /** Null while nobody is looked for. */
  const people = shallowRef<PersonMatch[] | null>(null)
  const takeTurn = latestCall()

  const { start, stop } = useTimeoutFn(async () => {
    const isNewest = takeTurn()
    try {
      const answer = await call('GET /social/people', { query: { q: text.value.trim() } })
      if (isNewest()) people.value = answer
    } catch (fault) {
      if (isNewest()) social.error(fault)
    }
  }, pause, { immediate: false })

  watch(text, () => {
    // Whatever is on its way answers another question.
    takeTurn()
    stop()
    if (text.value.trim()) start()
    else people.value = null
  })

  return { text, people }
}
