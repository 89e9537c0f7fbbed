export interface CrashLogEntry {
  at: string
  path: string
  msg: string
  stack?: string
}

const storageKey = 'ruvo.errors'
const maxEntries = 10

/** Returns the message of an error, or any other thrown value as text. */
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

/** Stores the latest crashes on the device, so that they can be investigated later. */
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
    // Storage may be full or blocked. That must not cause another crash.
  }
}
