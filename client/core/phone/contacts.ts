/** Browsers of some phones let their reader choose from the address book. */
interface ContactPicker {
  select: (properties: ['email'], options: { multiple: true }) => Promise<{ email?: string[] }[]>
}

const picker = () => (navigator as { contacts?: ContactPicker }).contacts

export const canPickContacts = () => typeof picker()?.select === 'function'

/** The e-mail addresses of the people whom the reader has chosen; null when the reader has thought better of it. */
export async function pickContacts(): Promise<string[] | null> {
  const people = await picker()?.select(['email'], { multiple: true }).catch(() => null)
  return people?.flatMap(({ email = [] }) => email) ?? null
}
