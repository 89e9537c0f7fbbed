/** The Contact Picker API, which only some mobile browsers have. */
interface ContactPicker {
  select: (properties: ['email'], options: { multiple: true }) => Promise<{ email?: string[] }[]>
}

const picker = () => (navigator as { contacts?: ContactPicker }).contacts

export const canPickContacts = () => typeof picker()?.select === 'function'

/** Returns the e-mail addresses of the contacts that the reader picks, or null if the reader cancels. */
export async function pickContacts(): Promise<string[] | null> {
  const people = await picker()?.select(['email'], { multiple: true }).catch(() => null)
  return people?.flatMap(({ email = [] }) => email) ?? null
}
