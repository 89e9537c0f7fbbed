import { expect, test } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { changedProfileFields, profileForm } from './profileForm'

const stored = {
  displayName: 'Mara', username: 'mara', bio: null, instagram: 'mara.leest', goodreads: 'user/show/12',
} as CurrentUser

test('only changed fields are sent, and an empty link deletes the old one', () => {
  const before = { ...profileForm(stored), username: 'mara' }
  expect(changedProfileFields({ ...before, displayName: 'Mara ' }, before)).toEqual({})
  expect(changedProfileFields({ ...before, displayName: ' Mara L. ', bio: '  ', instagram: '', username: 'maral' }, before))
    .toEqual({ displayName: 'Mara L.', instagram: '', username: 'maral' })
})
