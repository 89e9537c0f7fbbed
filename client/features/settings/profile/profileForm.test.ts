/*
 * Checks that edits are compared after trimming, against the form's own notation of the saved
 * profile.
 */
import { expect, test } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { changedProfileFields, profileForm } from './profileForm'

const stored = {
  displayName: 'Mara', username: 'mara', bio: null, instagram: 'mara.leest', goodreads: 'user/show/12',
} as CurrentUser

test('sends only the changed fields of the profile, and an empty string for a deleted link', () => {
  const before = { ...profileForm(stored), username: 'mara' }
  expect(changedProfileFields({ ...before, displayName: 'Mara ' }, before)).toEqual({})
  // The blank `bio` is left out, as it trims to the same empty text that the stored null became.
  expect(changedProfileFields({ ...before, displayName: ' Mara L. ', bio: '  ', instagram: '', username: 'maral' }, before))
    .toEqual({ displayName: 'Mara L.', instagram: '', username: 'maral' })
})
