import { expect, test } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { profileChange, profileForm } from './profileForm'

const stored = {
  displayName: 'Mara', username: 'mara', bio: null, instagram: 'mara.leest', goodreads: 'user/show/12',
} as CurrentUser

test('only what differs from what is stored is sent, and an emptied link clears it', () => {
  const form = profileForm(stored)
  expect(profileChange(form, 'mara', stored)).toEqual({})
  expect(profileChange({ ...form, displayName: ' Mara L. ', bio: '  ', instagram: '' }, 'maral', stored))
    .toEqual({ displayName: 'Mara L.', instagram: '', username: 'maral' })
})
