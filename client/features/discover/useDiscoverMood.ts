import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { discoverMoods } from '@contract/keys'
import type { MoodChoice } from '@/stores/discover'
import { withQuery } from '@/utils/browser/query'

/** The mood in the address; empty for all of them. */
export function useDiscoverMood() {
  const route = useRoute()
  const mood = computed<MoodChoice>(() => discoverMoods.find(mood => mood === route.query.mood) ?? '')

  /** A link that takes the mood along. */
  const keep = (path: string) => withQuery(path, { mood: mood.value })

  return { mood, keep }
}
