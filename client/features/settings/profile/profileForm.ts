import type { CurrentUser } from '@contract/records'
import type { ProfileChange } from '@/stores/auth'

export interface ProfileForm {
  displayName: string
  bio: string
  instagram: string
  goodreads: string
}

type NamedForm = ProfileForm & { username: string }

const goodreadsHost = 'goodreads.com'

/** What the reader finds in the fields: handles as they are written elsewhere. */
export const profileForm = ({ displayName, bio, instagram, goodreads }: CurrentUser): ProfileForm => ({
  displayName,
  bio: bio ?? '',
  instagram: instagram ? `@${instagram}` : '',
  goodreads: goodreads ? `${goodreadsHost}/${goodreads}` : '',
})

/** Only what differs from before. An emptied field clears the saved value. */
export function changedProfileFields(form: NamedForm, savedForm: NamedForm): ProfileChange {
  const changes: ProfileChange = {}
  for (const key of ['displayName', 'bio', 'instagram', 'goodreads', 'username'] as const) {
    const text = form[key].trim()
    if (text !== savedForm[key].trim()) changes[key] = text
  }
  return changes
}
