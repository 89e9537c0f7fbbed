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

/** Returns the texts for the form. Links are written like on their sites, such as `@name`. */
export const profileForm = ({ displayName, bio, instagram, goodreads }: CurrentUser): ProfileForm => ({
  displayName,
  bio: bio ?? '',
  instagram: instagram ? `@${instagram}` : '',
  goodreads: goodreads ? `${goodreadsHost}/${goodreads}` : '',
})

/** Returns the texts that differ from the saved ones. An empty string deletes the saved one. */
export function changedProfileFields(form: NamedForm, savedForm: NamedForm): ProfileChange {
  const changes: ProfileChange = {}
  for (const key of ['displayName', 'bio', 'instagram', 'goodreads', 'username'] as const) {
    const text = form[key].trim()
    if (text !== savedForm[key].trim()) changes[key] = text
  }
  return changes
}
