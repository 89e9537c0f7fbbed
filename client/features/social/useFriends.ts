/*
 * Connects pages to the friend list in the social store and keeps a form's choice in step with it.
 * `useFriends` requests the list at once and again on refetches and live updates. When the store
 * gets a new list, `useChosenFriendIds` filters the chosen ids, and `useFriendChoice` derives
 * people and names from both.
 */
import { storeToRefs } from 'pinia'
import { computed, ref, watch } from 'vue'
import type { Id } from '@contract/records'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSocialStore } from '@/stores/social'
import { joinNames } from '@/utils/texts/joinNames'
import { useLoadErrorHandler } from './useLoadErrorHandler'

/** The reader's friends. Cached ones are shown while they are requested again. */
export function useFriends() {
  const social = useSocialStore()
  const { friends, friendsFailed } = storeToRefs(social)

  const handleLoadError = useLoadErrorHandler(friends)
  const load = () => social.loadFriends().catch(handleLoadError)
  void load()
  // Refreshes run in the background, so API errors are ignored here, while `load` may show a
  // message.
  const refresh = () => { social.loadFriends().catch(ignoreApiError) }
  useAutoRefetch(refresh)
  useLiveStream({ update: refresh })

  // A failed request doesn't count as a failure while an earlier list can still be shown.
  return { friends, failed: computed(() => friendsFailed.value && !friends.value), load }
}

/** Ids of chosen friends, in order. People who are no longer friends are left out. */
export function useChosenFriendIds(initialIds: Id[] = []) {
  const { friends } = storeToRefs(useSocialStore())
  const chosenIds = ref(initialIds)
  watch(friends, currentFriends => {
    // Null means that there is no list yet, and filtering then would lose a friend named in the
    // URL. An empty list does pass, and clears the choice.
    if (!currentFriends) return
    chosenIds.value = chosenIds.value.filter(id => currentFriends.some(({ person }) => person.id === id))
  })
  return chosenIds
}

/** The reader's friends, and those chosen in a form. */
export function useFriendChoice(requestedFriendId?: Id) {
  const { locale } = useTranslate()
  const { friends, failed, load } = useFriends()
  const chosenIds = useChosenFriendIds(requestedFriendId ? [requestedFriendId] : [])
  // Follows the order of the friend list, not that of choosing: with friends cy, bo and choice bo,
  // cy, the names start with cy.
  const chosenPeople = computed(() =>
    (friends.value ?? []).map(({ person }) => person).filter(({ id }) => chosenIds.value.includes(id)))
  const chosenNames = computed(() => joinNames(chosenPeople.value.map(({ displayName }) => displayName), locale.value))

  return { friends, failed, load, chosenIds, chosenPeople, chosenNames }
}
