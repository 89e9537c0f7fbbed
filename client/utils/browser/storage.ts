// What the device remembers. Storage may be full, forbidden or spoilt: then it lasts as long as the page.

/** What the device has refused to keep, until another window has something newer. */
const unkept = new Map<string, string>()
if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key }) => { if (key) unkept.delete(key) })
}

/** A plain text. */
export function readStoredText(key: string): string | null {
  try {
    return unkept.get(key) ?? localStorage.getItem(key)
  } catch {
    return null
  }
}

/** Null removes the entry. */
export function writeStoredText(key: string, text: string | null) {
  unkept.delete(key)
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    if (text === null) return
    // The value before it must not come back: a clock that was stopped would run on.
    writeStoredText(key, null)
    unkept.set(key, text)
  }
}

/** A value kept as JSON, if readable. Its shape is only promised: check what a page depends on. */
export function readStoredJson<Value>(key: string): Value | null {
  try {
    return JSON.parse(readStoredText(key) ?? 'null') as Value | null
  } catch {
    return null
  }
}

/** Null removes the entry. */
export function writeStoredJson(key: string, value: unknown) {
  writeStoredText(key, value === null ? null : JSON.stringify(value))
}

export function storedKeys(prefix: string): string[] {
  const keys = [...unkept.keys()]
  try {
    keys.push(...Object.keys(localStorage))
  } catch {
    // Then there are no others.
  }
  return keys.filter(key => key.startsWith(prefix))
}
