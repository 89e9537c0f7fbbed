const mostAddresses = 2000

/** The addresses in a text in which they were pasted, whatever stands between them. */
export const parseEmailAddresses = (text: string): string[] => text.split(/[\s,;]+/).filter(part => part.includes('@'))

/** Browsers scramble addresses only on pages with HTTPS. */
export const canHashContacts = () => 'subtle' in crypto

/** Each address once, as the server knows it, and unreadable: it can only find out who has an account. */
export function hashContacts(addresses: readonly string[]): Promise<string[]> {
  const known = new Set(addresses.map(address => address.trim().toLowerCase()).filter(address => address.includes('@')))
  return Promise.all([...known].slice(0, mostAddresses).map(digest))
}

async function digest(text: string): Promise<string> {
  const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)))
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}
