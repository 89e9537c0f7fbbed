/*
 * Keeps a draft of the profile and favourite genres, filled once from the signed-in reader, and
 * writes it to the store on saving. Later changes to that reader don't reach the draft.
 */
import { computed, ref } from 'vue'
import type { Genre } from '@contract/keys'
import { useAuthStore } from '@/stores/auth'
import { useAction } from '@/stores/useAction'
import { toggleGenre } from '@/utils/reading/goals'
import { useAfterSaving } from '../frame/useAfterSaving'
import { profileChange, profileForm } from './profileForm'
import { useUsernameCheck } from './useUsernameCheck'

/** What others see of the reader. Nothing is kept before it is saved. */
export function useProfile() {
  const auth = useAuthStore()
  const me = auth.me
  const form = ref(me ? profileForm(me) : { displayName: '', bio: '', instagram: '', goodreads: '' })
  const usernameText = ref(me?.username ?? '')
  const { username, status } = useUsernameCheck(usernameText)
  // A copy, so the draft doesn't share its array with the store.
  const genres = ref<Genre[]>([...me?.settings.favouriteGenres ?? []])
  const toggle = (genre: Genre) => { genres.value = toggleGenre(genres.value, genre) }

  const { busy, run } = useAction(async () => {
    if (!auth.me) return
    const changes = profileChange(form.value, username.value, auth.me)
    // Awaited before the genres, so if this request fails, the genres aren't sent either.
    if (Object.keys(changes).length) await auth.patchProfile(changes)
    // Joined texts are compared, so the same genres in another order count as a change.
    if (genres.value.join() !== auth.settings?.favouriteGenres.join()) {
      await auth.patchSettings({ favouriteGenres: genres.value })
    }
  }, { done: useAfterSaving() })

  const canSave = computed(() =>
    form.value.displayName.trim() !== '' && ['idle', 'free'].includes(status.value) && !busy.value)
  // Checked here as well, so a call while saving is busy does nothing.
  const save = () => { if (canSave.value) void run() }

  return { form, usernameText, username, status, genres, toggle, canSave, busy, save }
}
