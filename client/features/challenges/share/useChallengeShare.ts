import { computed, onMounted, ref, watch } from 'vue'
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
import { buildChallengeShare, buildSeasonShare } from './shareModel'
import { useCardTexts } from './useCardTexts'

/** Share image of the challenge in the address, or of the season challenge. */
export function useChallengeShare() {
  const { t, challengeTexts, seasonTexts } = useCardTexts()
  const id = String(useRoute().params.id)
  const isSeason = id === 'season'

  const query = () => ({ today: dayKey() })
  const season = serverRecord(() => call('GET /challenges/season', { query: query() }))
  const challenge = serverRecord(() => call('GET /challenges/:id', { params: { id }, query: query() }))
  const { load, failed } = isSeason ? season : challenge
  const ui = useUiStore()
  onMounted(() => load().catch(ui.apiError))

  const share = computed(() => {
    if (season.value.value) return buildSeasonShare(season.value.value)
    return challenge.value.value && buildChallengeShare(challenge.value.value)
  })
  const texts = computed(() => {
    if (!share.value) return null
    if (season.value.value) return seasonTexts(share.value, season.value.value)
    return challenge.value.value && challengeTexts(share.value, challenge.value.value)
  })

  const covers = ref(true)
  const chosen = ref<Id[]>([])
  const max = computed(() => share.value ? maxShareCovers(share.value) : 0)
  watch(() => !!share.value, () => { chosen.value = defaultShareBooks(share.value?.books ?? [], max.value) })
  /** Whether the image shows covers, which only reading goals and finished challenges do. */
  const showsBooks = computed(() => !!share.value && (share.value.kind === 'count' || share.value.finished))
  const { overview } = useChallengesStore()
  const listed = overview && [...overview.active, ...overview.completed].find(challenge => challenge.id === id)
  /** Whether the choice of books will probably appear once the challenge has loaded. */
  const isLoadingBooks = computed(() => !share.value && !isSeason
    && (!listed || listed.kind === 'count' || listed.status === 'completed'))
  const books = computed(() => resolveShareBooks(share.value?.books ?? [], chosen.value, max.value))

  const card = computed(() => texts.value && {
    ...texts.value,
    covers: showsBooks.value && covers.value
      ? books.value.map(({ title, author, coverUrl }) => ({ title, author, coverUrl }))
      : [],
  })
  const picture = computed(() => composerProps(card.value, drawChallengeCard))

  return {
    t, failed, share, covers, chosen, max, showsBooks, isLoadingBooks, books, picture,
    back: isSeason ? '/challenges/season' : challengePath(id),
    filename: computed(() => `ruvo-uitdaging-${share.value?.kind ?? id}`),
    title: computed(() => texts.value?.title ?? ''),
  }
}
