export interface CrashLogEntry {
  at: string
  path: string
  msg: string
  stack?: string
}

const storageKey = 'ruvo.errors'
const maxEntries = 10

/** What a thrown value says for itself. */
export function crashMessage(thrown: unknown): string {
  if (thrown instanceof Error) return thrown.message || 'unknown'
  return (typeof thrown === 'string' ? thrown : toJson(thrown)) || 'unknown'
}

function toJson(value: unknown): string {
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}

/** Keeps the last crashes on the device, for whoever has to find out what went wrong there. */
export function logCrash(thrown: unknown) {
  const entry: CrashLogEntry = {
    at: new Date().toISOString(),
    path: location.pathname,
    msg: crashMessage(thrown).slice(0, 300),
    ...(thrown instanceof Error && thrown.stack && { stack: thrown.stack.slice(0, 800) }),
  }
  try {
    const entries = JSON.parse(localStorage.getItem(storageKey) ?? '[]') as CrashLogEntry[]
    localStorage.setItem(storageKey, JSON.stringify([...entries, entry].slice(-maxEntries)))
  } catch {
    // A full or forbidden storage must not cause the next crash.
  }
}
