import { watch, computed, ref } from 'vue'
import type { Genre } from '@contract/keys'
import { useAuthStore } from '@/stores/auth'
import { restoreAfterSignIn } from '@/stores/restoreAfterSignIn'
import { useAction } from '@/stores/useAction'
import { mergeEdits } from '@/utils/mergeEdits'
import { toggleGenre } from '@/utils/reading/goals'
import { useAfterSaving } from '../frame/useAfterSaving'
import { changedProfileFields, profileForm, type ProfileForm } from './profileForm'
import { useUsernameCheck } from './useUsernameCheck'

const keepForm = restoreAfterSignIn<ProfileForm>()

/** What others see of the reader. Nothing is kept before it is saved. */
export function useProfileForm() {
  const auth = useAuthStore()
  const me = auth.me
  const form = ref(me ? profileForm(me) : { displayName: '', bio: '', instagram: '', goodreads: '' })
  const usernameText = ref(me?.username ?? '')
  const { username, status } = useUsernameCheck(usernameText)
  const genres = ref<Genre[]>([...me?.settings.favouriteGenres ?? []])
  const toggle = (genre: Genre) => { genres.value = toggleGenre(genres.value, genre) }

  const texts = () => ({ ...form.value, username: username.value })
  /** Saved values. Only differences from them are sent. */
  let [savedTexts, savedGenres] = [texts(), genres.value]
  keepForm(form)

  // Take over changes from other devices, so that saving doesn't undo them.
  watch(() => auth.me, now => {
    if (!now || busy.value) return
    const savedFields = { ...profileForm(now), username: now.username }
    const edited = { ...form.value, username: usernameText.value }
    const { username: name, ...fields } = mergeEdits(edited, savedTexts, savedFields)
    form.value = fields
    usernameText.value = name
    savedTexts = savedFields
    if (genres.value.join() === savedGenres.join()) genres.value = [...now.settings.favouriteGenres]
    savedGenres = now.settings.favouriteGenres
  })

  const { busy, run } = useAction(async () => {
    const [newTexts, newGenres] = [texts(), genres.value]
    const changes = changedProfileFields(newTexts, savedTexts)
    if (Object.keys(changes).length) await auth.patchProfile(changes)
    savedTexts = newTexts
    if (newGenres.join() !== savedGenres.join()) await auth.patchSettings({ favouriteGenres: newGenres })
    savedGenres = newGenres
  }, { onSuccess: useAfterSaving() })

  const canSave = computed(() =>
    form.value.displayName.trim() !== '' && ['idle', 'free'].includes(status.value) && !busy.value)
  const save = () => { if (canSave.value) void run() }

  return { form, usernameText, username, status, genres, toggle, canSave, busy, save }
}
