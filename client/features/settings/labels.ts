import type { Instant } from '@contract/records'

export { visibilities as visibilityLevels } from '@contract/keys'

const dayMs = 86_400_000

/** Words in a user agent with the names of their systems. The first match counts, since Android also mentions Linux. */
const systems = [
  { word: 'iPhone', name: 'iPhone' }, { word: 'iPad', name: 'iPad' }, { word: 'Android', name: 'Android' },
  { word: 'Mac OS X', name: 'Mac' }, { word: 'Windows', name: 'Windows' }, { word: 'Linux', name: 'Linux' },
]
/** The order matters: Edge also mentions Chrome, and Chrome mentions Safari. */
const browsers = [
  { word: 'Edg', name: 'Edge' }, { word: 'Firefox', name: 'Firefox' }, { word: 'Chrome', name: 'Chrome' },
  { word: 'Safari', name: 'Safari' },
]

/** Name and major version of a browser. */
export function parseBrowser(userAgent: string): { name: string, version: string } | undefined {
  for (const { word, name } of browsers) {
    const version = new RegExp(`${word}/(\\d*)`).exec(userAgent)?.[1]
    if (version !== undefined) return { name, version }
  }
  return undefined
}

/** Name of a session, such as "Chrome on Android". `on` is the translated word. Empty if both are unknown. */
export function deviceLabel(userAgent: string, on: string): string {
  const browser = parseBrowser(userAgent)?.name
  const system = systems.find(({ word }) => userAgent.includes(word))?.name
  return [browser, system].filter(Boolean).join(` ${on} `)
}

/** Number of full 24-hour periods since a time. */
export const daysSince = (time: Instant, now = Date.now()): number =>
  Math.max(0, Math.floor((now - Date.parse(time)) / dayMs))
