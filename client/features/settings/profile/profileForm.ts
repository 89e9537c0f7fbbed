import type { CurrentUser } from '@contract/records'
import type { ProfileChange } from '@/stores/auth'

export interface ProfileForm {
  displayName: string
  bio: string
  instagram: string
  goodreads: string
}

const goodreadsHost = 'goodreads.com'

/** What the reader finds in the fields: handles as they are written elsewhere. */
export const profileForm = ({ displayName, bio, instagram, goodreads }: CurrentUser): ProfileForm => ({
  displayName,
  bio: bio ?? '',
  instagram: instagram ? `@${instagram}` : '',
  goodreads: goodreads ? `${goodreadsHost}/${goodreads}` : '',
})

/** Only what differs from what is stored. An emptied field clears it. */
export function profileChange(form: ProfileForm, username: string, stored: CurrentUser): ProfileChange {
  const before = { ...profileForm(stored), username: stored.username }
  const now = { ...form, username }
  const changes: ProfileChange = {}
  for (const key of ['displayName', 'bio', 'instagram', 'goodreads', 'username'] as const) {
    const text = now[key].trim()
    if (text !== before[key]) changes[key] = text
  }
  return changes
}
