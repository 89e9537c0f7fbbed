import { whenever } from '@vueuse/core'
import { computed, onMounted, ref, shallowRef } from 'vue'
import { useRoute } from 'vue-router'
import type { Achievement } from '@contract/records'
import { call } from '@/core/call'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { filterBadges, newestFreshBadge, type BadgeFilter } from '@/utils/badges/badges'
import { firstQueryValue } from '@/utils/browser/query'
import { dayKey } from '@/utils/dates/days'

/** Loads all badges. New ones are marked as seen, but stay highlighted during this visit. */
export function useBadgesPage() {
  const ui = useUiStore()
  const { query } = useRoute()
  const { value: list, failed, load } = serverRecord(() => call('GET /achievements', { query: { today: dayKey() } }))

  const filter = ref<BadgeFilter>('all')
  const open = shallowRef<Achievement | null>(null)
  const badges = computed(() => list.value?.items ?? [])
  const shown = computed(() => filterBadges(badges.value, filter.value))
  const fresh = ref<ReadonlySet<string>>(new Set())
  const newest = computed(() => newestFreshBadge(badges.value, fresh.value))

  onMounted(() => load().catch(ui.apiError))
  whenever(list, ({ items }) => {
    fresh.value = new Set([...fresh.value, ...items.filter(badge => badge.new).map(({ key }) => key)])
    const keys = newLevels(items)
    if (keys.length) call('POST /achievements/seen', { body: { keys } }).catch(ui.apiError)
  })
  whenever(list, ({ items }) => {
    open.value = items.find(({ key }) => key === firstQueryValue(query.open)) ?? null
  }, { once: true })

  return { list, failed, filter, shown, fresh, newest, open }
}

/** Returns the keys of all earned levels of new badges, since several may be new. */
const newLevels = (badges: readonly Achievement[]): string[] => badges
  .filter(badge => badge.new)
  .flatMap(({ levels }) => levels.filter(({ earnedAt }) => earnedAt).map(({ key }) => key))
