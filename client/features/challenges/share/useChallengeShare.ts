import { computed, onMounted, ref, watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import type { Id } from '@contract/records'
import { composerProps } from '@/components/share/composerProps'
import { call } from '@/core/call'
import { useChallengesStore } from '@/stores/challenges'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { challengePath } from '../frame/paths'
import { drawChallengeCard } from './challengeCard'
import { defaultShareBooks, maxShareCovers, resolveShareBooks } from './chosenBooks'
import { buildChallengeShare, buildSeasonShare, type ChallengeShare } from './shareModel'
import { useCardTexts } from './useCardTexts'

/** Share image of the challenge in the address, or of the season challenge. */
export function useChallengeShare() {
  const id = String(useRoute().params.id)
  const { t, failed, share, texts } = useShareContent(id)
  const { covers, ...bookChoice } = useCoverChoice(share)

  const willProbablyHaveCovers = guessHasCovers(id)
  const isLoadingBooks = computed(() => !share.value && willProbablyHaveCovers)
  const card = computed(() => texts.value && { ...texts.value, covers: covers.value })

  return {
    t, failed, share, ...bookChoice, isLoadingBooks,
    composer: computed(() => composerProps(card.value, drawChallengeCard)),
    back: id === 'season' ? '/challenges/season' : challengePath(id),
    filename: computed(() => `ruvo-uitdaging-${share.value?.kind ?? id}`),
    title: computed(() => texts.value?.title ?? ''),
  }
}

/** Loads a challenge, and returns its public progress with the texts of the image. */
function useShareContent(id: Id) {
  const { t, challengeTexts, seasonTexts } = useCardTexts()
  const query = () => ({ today: dayKey() })
  const seasonRecord = serverRecord(() => call('GET /challenges/season', { query: query() }))
  const challengeRecord = serverRecord(() => call('GET /challenges/:id', { params: { id }, query: query() }))
  const { load, failed } = id === 'season' ? seasonRecord : challengeRecord
  const ui = useUiStore()
  onMounted(() => load().catch(ui.apiError))

  const content = computed(() => {
    const season = seasonRecord.value.value
    if (season) {
      const share = buildSeasonShare(season)
      return { share, texts: seasonTexts(share, season) }
    }
    const challenge = challengeRecord.value.value
    if (!challenge) return null
    const share = buildChallengeShare(challenge)
    return { share, texts: challengeTexts(share, challenge) }
  })
  const share = computed(() => content.value?.share ?? null)
  const texts = computed(() => content.value?.texts ?? null)
  return { t, failed, share, texts }
}

/** Lets the reader choose the covers in the image, which only reading goals and finished challenges have. */
function useCoverChoice(share: Readonly<Ref<ChallengeShare | null>>) {
  const hasCovers = computed(() => !!share.value && (share.value.kind === 'count' || share.value.finished))
  const isShowingCovers = ref(true)
  const maxBooks = computed(() => share.value ? maxShareCovers(share.value) : 0)

  const chosenIds = ref<Id[]>([])
  const hasLoaded = () => !!share.value
  watch(hasLoaded, () => { chosenIds.value = defaultShareBooks(share.value?.books ?? [], maxBooks.value) })
  const chosenBooks = computed(() => resolveShareBooks(share.value?.books ?? [], chosenIds.value, maxBooks.value))

  const covers = computed(() => {
    if (!hasCovers.value || !isShowingCovers.value) return []
    return chosenBooks.value.map(({ title, author, coverUrl }) => ({ title, author, coverUrl }))
  })
  return { hasCovers, isShowingCovers, maxBooks, chosenIds, chosenBooks, covers }
}

/** Guesses from the list of challenges whether the image can have covers, before the challenge has loaded. */
function guessHasCovers(id: Id): boolean {
  const { overview } = useChallengesStore()
  if (id === 'season') return false
  const challenge = overview && [...overview.active, ...overview.completed].find(challenge => challenge.id === id)
  return !challenge || challenge.kind === 'count' || challenge.status === 'completed'
}
