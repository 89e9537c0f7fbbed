// What the device remembers. Storage may be full, forbidden or spoilt: then there is simply nothing.

/** A plain text. */
export function readText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** Null removes the entry. */
export function writeText(key: string, text: string | null) {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    // The value then lasts as long as the page.
  }
}

/** A value kept as JSON, if readable. Its shape is only promised: check what a page depends on. */
export function readStored<Value>(key: string): Value | null {
  try {
    return JSON.parse(readText(key) ?? 'null') as Value | null
  } catch {
    return null
  }
}

/** Null removes the entry. */
export function writeStored(key: string, value: unknown) {
  writeText(key, value === null ? null : JSON.stringify(value))
}

export function storedKeys(prefix: string): string[] {
  try {
    return Object.keys(localStorage).filter(key => key.startsWith(prefix))
  } catch {
    return []
  }
}
