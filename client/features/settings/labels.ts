import type { Instant } from '@contract/records'

export { visibilities as visibilityLevels } from '@contract/keys'

const dayMs = 86_400_000

/** Words in a user agent, each with the name of its system if that differs. The first match counts. */
const systems = [['iPhone'], ['iPad'], ['Android'], ['Mac OS X', 'Mac'], ['Windows'], ['Linux']] as const
/** The order matters: Edge also mentions Chrome, and Chrome mentions Safari. */
const browsers = [['Edg', 'Edge'], ['Firefox'], ['Chrome'], ['Safari']] as const

/** Name and major version of a browser. */
export function parseBrowser(userAgent: string): { name: string, version: string } | undefined {
  for (const [word, name = word] of browsers) {
    const version = new RegExp(`${word}/(\\d*)`).exec(userAgent)?.[1]
    if (version !== undefined) return { name, version }
  }
  return undefined
}

/** Name of a session, such as "Chrome on Android". `on` is the translated word. Empty if both are unknown. */
export function deviceLabel(userAgent: string, on: string): string {
  const system = systems.find(([word]) => userAgent.includes(word))
  const browser = parseBrowser(userAgent)?.name
  return [browser, system && (system[1] ?? system[0])].filter(Boolean).join(` ${on} `)
}

/** Number of full 24-hour periods since a time. */
export const daysSince = (time: Instant, now = Date.now()): number =>
  Math.max(0, Math.floor((now - Date.parse(time)) / dayMs))
