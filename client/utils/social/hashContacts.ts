const mostAddresses = 2000

/** Returns the email addresses in a pasted text. */
export const parseEmailAddresses = (text: string): string[] => text.split(/[\s,;]+/).filter(part => part.includes('@'))

/** Whether addresses can be hashed, which browsers allow only with HTTPS. */
export const canHashContacts = () => 'subtle' in crypto

/** Hashes email addresses, so that the server can find accounts but not read the addresses. */
export function hashContacts(addresses: readonly string[]): Promise<string[]> {
  const known = new Set(addresses.map(address => address.trim().toLowerCase()).filter(address => address.includes('@')))
  return Promise.all([...known].slice(0, mostAddresses).map(digest))
}

async function digest(text: string): Promise<string> {
  const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)))
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}
