const maxAddresses = 2000

/** Returns the email addresses in a pasted text, such as `Ana <ana@example.org>, bo@example.org`. */
export const parseEmailAddresses = (text: string): string[] =>
  text.split(/[\s,;<>()"]+/).filter(part => part.includes('@'))

/** Whether addresses can be hashed, which browsers allow only with HTTPS. */
export const canHashContacts = () => 'subtle' in crypto

/** Hashes email addresses, so that the server can find accounts but not read the addresses. */
export function hashContacts(addresses: readonly string[]): Promise<string[]> {
  const normalized = addresses.map(address => address.trim().toLowerCase()).filter(address => address.includes('@'))
  const uniqueAddresses = [...new Set(normalized)]
  return Promise.all(uniqueAddresses.slice(0, maxAddresses).map(sha256Hex))
}

async function sha256Hex(text: string): Promise<string> {
  const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)))
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}
