/** A text kept on this device; null as well when the browser keeps nothing for us. */
export function recall(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** Keeps a text on this device, or lets go of it. Where storage is full or forbidden, it is simply not kept. */
export function keep(key: string, text: string | null) {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    // Nothing that is kept here is worth an error.
  }
}
