import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { discoverMoods } from '@contract/keys'
import type { MoodChoice } from '@/stores/discover'
import { withQuery } from '@/utils/browser/query'

/** Mood in the URL, or an empty string for all moods. */
export function useDiscoverMood() {
  const route = useRoute()
  const mood = computed<MoodChoice>(() => discoverMoods.find(mood => mood === route.query.mood) ?? '')

  /** Adds the current mood to a link. */
  const linkWithMood = (path: string) => withQuery(path, { mood: mood.value })

  return { mood, linkWithMood }
}
