/*
 * Holds the state behind the sharing of a challenge: it loads the record, derives the progress and
 * texts from it, and combines them with the covers that the reader picks. These steps are computed
 * values, so a new choice of covers flows through to the props of the image. Until the record
 * arrives, a guess from the list of challenges decides whether to show book placeholders.
 */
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
import { useCardContent } from './useCardContent'

/** Share image of the challenge in the page's URL, or of the season challenge. */
export function useChallengeShare() {
  // Read once during setup, so a different id in the URL needs a new setup to take effect.
  const id = String(useRoute().params.id)
  const { failed, progress, cardContent } = useSharedChallenge(id)
  const { canShowCovers, isShowingCovers, maxBooks, chosenIds, chosenBooks, covers } = useCoverChoice(progress)
  const willProbablyShowCovers = guessHasCovers(id)
  // Stays empty until the content is available. Covers are added here, so choosing other books
  // doesn't rebuild the texts.
  const card = computed(() => cardContent.value && { ...cardContent.value, covers: covers.value })

  return {
    failed, progress, canShowCovers, isShowingCovers, maxBooks, chosenIds, chosenBooks,
    showsBookPlaceholders: computed(() => !progress.value && willProbablyShowCovers),
    cardProps: computed(() => composerProps(card.value, drawChallengeCard)),
    back: id === 'season' ? '/challenges/season' : challengePath(id),
    filename: computed(() => `ruvo-uitdaging-${progress.value?.kind ?? id}`),
    title: computed(() => cardContent.value?.title ?? ''),
  }
}

/** Loads a challenge, and returns its progress for the image, with the other content of the image. */
function useSharedChallenge(id: Id) {
  const { challengeContent, seasonContent } = useCardContent()
  // A function, so that each request gets the current day, even if the page stays open past
  // midnight.
  const query = () => ({ today: dayKey() })
  const seasonRecord = serverRecord(() => call('GET /challenges/season', { query: query() }))
  const challengeRecord = serverRecord(() => call('GET /challenges/:id', { params: { id }, query: query() }))
  const isSeason = id === 'season'
  // Both records are created, but only the matching one is loaded here. The computed values below
  // can therefore tell the two cases apart by which record has a value.
  const { load, failed } = isSeason ? seasonRecord : challengeRecord
  const ui = useUiStore()
  onMounted(() => load().catch(ui.apiError))

  const { value: season } = seasonRecord
  const { value: challenge } = challengeRecord
  const progress = computed(() => {
    if (season.value) return buildSeasonShare(season.value)
    return challenge.value && buildChallengeShare(challenge.value)
  })
  const cardContent = computed(() => {
    if (!progress.value) return null
    if (season.value) return seasonContent(progress.value, season.value)
    return challenge.value && challengeContent(progress.value, challenge.value)
  })
  return { failed, progress, cardContent }
}

/** Lets the reader choose the covers in the image. Only reading goals and finished challenges have covers. */
function useCoverChoice(progress: Readonly<Ref<ChallengeShare | null>>) {
  const canShowCovers = computed(() => progress.value?.kind === 'count' || !!progress.value?.finished)
  const isShowingCovers = ref(true)
  // Is 0 until the challenge has loaded, and then 3 or 4.
  const maxBooks = computed(() => progress.value ? maxShareCovers(progress.value) : 0)

  const chosenIds = ref<Id[]>([])
  const hasLoaded = computed(() => !!progress.value)
  // Watches whether there is progress, not the progress itself. A reload that replaces the record
  // thus keeps the reader's choice instead of resetting it to the default.
  watch(hasLoaded, () => { chosenIds.value = defaultShareBooks(progress.value?.books ?? [], maxBooks.value) })
  // Checks the chosen ids against the current books, so a book that has been removed or made
  // private disappears from the image even while its id is still selected.
  const chosenBooks = computed(() => resolveShareBooks(progress.value?.books ?? [], chosenIds.value, maxBooks.value))

  const covers = computed(() => {
    // Hiding the covers leaves the chosen ids untouched, so they return when covers are switched
    // on again.
    if (!canShowCovers.value || !isShowingCovers.value) return []
    return chosenBooks.value.map(({ title, author, coverUrl }) => ({ title, author, coverUrl }))
  })
  return { canShowCovers, isShowingCovers, maxBooks, chosenIds, chosenBooks, covers }
}

/** Guesses from the list of challenges whether the image can have covers, before the challenge has loaded. */
function guessHasCovers(id: Id): boolean {
  const { overview } = useChallengesStore()
  if (id === 'season') return false
  const challenge = overview && [...overview.active, ...overview.completed].find(challenge => challenge.id === id)
  // A challenge that isn't in the list, or a list that hasn't loaded, counts as having covers.
  // Otherwise this follows the same rule as the real check: reading goals, and finished challenges
  // of other kinds.
  return !challenge || challenge.kind === 'count' || challenge.status === 'completed'
}
