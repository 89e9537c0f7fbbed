import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { BingoTemplate, ChallengeKind } from '@contract/keys'
import type { Challenge, ChallengeOverview, Id } from '@contract/records'
import { apiRequest } from '@/core/api'
import { answersInOrder } from '@/core/latest'
import { dayKey } from '@/utils/dates/days'
import { readerChanged } from './channel'
import { useUiStore } from './ui'

/** The reader's challenges. It reports its failures itself and never throws. */
export const useChallengesStore = defineStore('challenges', () => {
  const ui = useUiStore()
  const overview = ref<ChallengeOverview | null>(null)
  const failed = ref(false)
  /** What is being started, such as `abc` or `bingo:season`. */
  const starting = ref<string | null>(null)
  const takeTurn = answersInOrder()

  readerChanged.on(() => {
    overview.value = null
    failed.value = false
    starting.value = null
  })

  async function load() {
    const isNews = takeTurn()
    failed.value = false
    try {
      const answer = await apiRequest<ChallengeOverview>(`/challenges?today=${dayKey()}`)
      if (!isNews()) return
      overview.value = answer
      failed.value = false
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  /** Yields the id of the new challenge; null when there is none. */
  async function start(kind: ChallengeKind, template?: BingoTemplate): Promise<Id | null> {
    starting.value = template ? `${kind}:${template}` : kind
    const today = dayKey()
    const body = { kind, year: Number(today.slice(0, 4)), today, config: template ? { template } : {} }
    try {
      const { id } = await apiRequest<Challenge>('/challenges', { method: 'POST', body })
      void load()
      return id
    } catch (error) {
      ui.apiError(error)
      return null
    } finally {
      starting.value = null
    }
  }

  return { overview, failed, starting, load, start }
})
