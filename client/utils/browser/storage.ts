// Access to local storage. If it is full or blocked, values are kept in memory until the page is closed.

/** Texts that couldn't be stored, by key. They apply until another window stores newer texts. */
const unstoredTexts = new Map<string, string>()
if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key }) => { if (key) unstoredTexts.delete(key) })
}

export function readStoredText(key: string): string | null {
  try {
    return unstoredTexts.get(key) ?? localStorage.getItem(key)
  } catch {
    return null
  }
}

/** Stores a text. Null removes the entry. */
export function writeStoredText(key: string, text: string | null) {
  unstoredTexts.delete(key)
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    if (text === null) return
    // Remove the old text. Otherwise, a stopped session would run again after a reload.
    writeStoredText(key, null)
    unstoredTexts.set(key, text)
  }
}

/** Reads a JSON value. Its type isn't checked, so check the fields that matter. */
export function readStoredJson<Value>(key: string): Value | null {
  try {
    return JSON.parse(readStoredText(key) ?? 'null') as Value | null
  } catch {
    return null
  }
}

/** Stores a value as JSON. Null removes the entry. */
export function writeStoredJson(key: string, value: unknown) {
  writeStoredText(key, value === null ? null : JSON.stringify(value))
}

export function storedKeys(prefix: string): string[] {
  const keys = [...unstoredTexts.keys()]
  try {
    keys.push(...Object.keys(localStorage))
  } catch {
    // Without access, there are only the values in memory.
  }
  return keys.filter(key => key.startsWith(prefix))
}
