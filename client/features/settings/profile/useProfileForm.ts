/*
 * Joins two drafts, texts and genres, into one form with a single save. Each draft keeps a
 * baseline of what was last saved: edits are measured against it, only differences are sent, and
 * it moves on after a save or when the signed-in reader changes. Such changes are merged into the
 * drafts unless a save is running.
 */
import { watch, computed, ref } from 'vue'
import type { Genre } from '@contract/keys'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { restoreAfterSignIn } from '@/stores/restoreAfterSignIn'
import { useAction } from '@/stores/useAction'
import { mergeEdits } from '@/utils/mergeEdits'
import { toggleGenre } from '@/utils/reading/goals'
import { useAfterSaving } from '../frame/useAfterSaving'
import { changedProfileFields, profileForm, type ProfileForm } from './profileForm'
import { useUsernameCheck } from './useUsernameCheck'

const restoreFormAfterSignIn = restoreAfterSignIn<ProfileForm>()

/** Form for the public profile. Changes apply after saving. */
export function useProfileForm() {
  const auth = useAuthStore()
  const { form, usernameText, username, status, mergeSavedTexts, saveTexts } = useProfileTexts(auth.me)
  const { genres, toggle, mergeSavedGenres, saveGenres } = useFavouriteGenres(auth.me?.settings.favouriteGenres ?? [])

  // Adopt changes from other devices, so that saving doesn't undo them.
  watch(() => auth.me, profile => {
    // `busy` is declared below, which works because `watch` first calls this on a later change.
    // While saving, the baselines are left to the save functions.
    if (!profile || busy.value) return
    mergeSavedTexts(profile)
    mergeSavedGenres(profile.settings.favouriteGenres)
  })

  const { busy, run: saveChanges } = useAction(async () => {
    // Taken before the first await, so genres toggled while the texts are being saved aren't part
    // of this save.
    const newGenres = genres.value
    // If the texts fail, the genres aren't tried. If only the genres fail, the texts already have
    // their new baseline and aren't sent again on a retry.
    await saveTexts()
    await saveGenres(newGenres)
  }, { onSuccess: useAfterSaving() })

  const canSave = computed(() => {
    const hasName = form.value.displayName.trim() !== ''
    const isUsernameAllowed = status.value === 'idle' || status.value === 'free'
    return hasName && isUsernameAllowed && !busy.value
  })
  const save = () => { if (canSave.value) void saveChanges() }

  return { form, usernameText, username, status, genres, toggle, canSave, busy, save }
}

function useProfileTexts(user: CurrentUser | null) {
  const auth = useAuthStore()
  const form = ref(user ? profileForm(user) : { displayName: '', bio: '', instagram: '', goodreads: '' })
  const usernameText = ref(user?.username ?? '')
  const { username, status } = useUsernameCheck(usernameText)

  const currentTexts = () => ({ ...form.value, username: username.value })
  /** Only differences from these texts are sent. */
  let savedTexts = currentTexts()
  // Comes after the baseline is taken, so that text put back into the form counts as an edit and
  // not as saved.
  restoreFormAfterSignIn(form)

  function mergeSavedTexts(profile: CurrentUser) {
    const newSavedTexts = { ...profileForm(profile), username: profile.username }
    // Uses the username as typed, since the result is written back to the input field.
    const editedTexts = { ...form.value, username: usernameText.value }
    const { username: mergedUsername, ...mergedForm } = mergeEdits(editedTexts, savedTexts, newSavedTexts)
    form.value = mergedForm
    usernameText.value = mergedUsername
    savedTexts = newSavedTexts
  }
  async function saveTexts() {
    const newTexts = currentTexts()
    const changes = changedProfileFields(newTexts, savedTexts)
    if (Object.keys(changes).length) await auth.patchProfile(changes)
    // Reached only if the request succeeded. It stores the texts as they were at the start, so
    // typing during the request still counts as unsaved.
    savedTexts = newTexts
  }
  return { form, usernameText, username, status, mergeSavedTexts, saveTexts }
}

function useFavouriteGenres(initialGenres: readonly Genre[]) {
  const auth = useAuthStore()
  const genres = ref<Genre[]>([...initialGenres])
  let savedGenres: readonly Genre[] = genres.value
  const toggle = (genre: Genre) => { genres.value = toggleGenre(genres.value, genre) }

  function mergeSavedGenres(newSavedGenres: readonly Genre[]) {
    const isEdited = genres.value.join() !== savedGenres.join()
    // Genres are replaced as a whole or not at all: an edited list stays as it is, even if another
    // device saved a different one.
    if (!isEdited) genres.value = [...newSavedGenres]
    savedGenres = newSavedGenres
  }
  async function saveGenres(newGenres: Genre[]) {
    // Order counts: "a,b" and "b,a" differ.
    const isEdited = newGenres.join() !== savedGenres.join()
    if (isEdited) await auth.patchSettings({ favouriteGenres: newGenres })
    savedGenres = newGenres
  }
  return { genres, toggle, mergeSavedGenres, saveGenres }
}
