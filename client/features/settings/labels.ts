import type { Instant } from '@contract/records'

export { visibilities as visibilityLevels } from '@contract/keys'

const dayMs = 86_400_000

/** Each is recognised by the first word of its own that stands in a browser's description of itself. */
const systems = [['iPhone'], ['iPad'], ['Android'], ['Mac OS X', 'Mac'], ['Windows'], ['Linux']] as const
/** Edge also calls itself Chrome, and Chrome calls itself Safari: the order decides. */
const browsers = [['Edg', 'Edge'], ['Firefox'], ['Chrome'], ['Safari']] as const

/** The browser, and the whole number of its version. */
export function parseBrowser(userAgent: string): { name: string, version: string } | undefined {
  for (const [word, name = word] of browsers) {
    const version = new RegExp(`${word}/(\\d*)`).exec(userAgent)?.[1]
    if (version !== undefined) return { name, version }
  }
  return undefined
}

/** What a session is called: "Chrome on Android", with the reader's word for "on". Empty when nothing is known. */
export function deviceLabel(userAgent: string, on: string): string {
  const system = systems.find(([word]) => userAgent.includes(word))
  const browser = parseBrowser(userAgent)?.name
  return [browser, system && (system[1] ?? system[0])].filter(Boolean).join(` ${on} `)
}

/** Whole periods of 24 hours since then. */
export const daysSince = (time: Instant, now = Date.now()): number =>
  Math.max(0, Math.floor((now - Date.parse(time)) / dayMs))
