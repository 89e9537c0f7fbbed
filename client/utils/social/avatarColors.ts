import type { Colour } from '@contract/records'

export interface AvatarColors {
  bg: string
  ink: string
}

interface AvatarPair extends AvatarColors {
  bg: Colour
  ink: Colour
  /** The same pair in the colours of the reader's theme. */
  themed?: AvatarColors
}

const mauve: AvatarPair = { bg: '#B88AA8', ink: '#2A1228', themed: { bg: 'var(--c3)', ink: '#2A1228' } }
const aubergine: AvatarPair = { bg: '#46233F', ink: '#FFFFFF', themed: { bg: 'var(--c1)', ink: 'var(--on)' } }
const honey: AvatarPair = { bg: '#D9A957', ink: '#2A1228', themed: { bg: 'var(--c4)', ink: '#2A1228' } }
const sand: AvatarPair = { bg: '#EBCB9C', ink: '#2A1228' }
const plum: AvatarPair = { bg: '#7C3D6C', ink: '#FFFFFF', themed: { bg: 'var(--c2)', ink: 'var(--on)' } }
const clay: AvatarPair = { bg: '#C9795A', ink: '#FFFFFF' }

/** The colours behind a person's initial, always the same for a name. A canvas knows no theme: it asks for hex. */
export function avatarColors(name: string, hex = false): AvatarColors {
  const { themed, bg, ink } = pickByHash(name, [mauve, aubergine, honey, sand, plum, clay])
  return hex || !themed ? { bg, ink } : themed
}

/** The colour behind the initial of somebody whose username isn't known. */
export function nameColor(name: string): string {
  const { themed, bg } = pickByHash(name, [plum, honey, mauve, aubergine, clay])
  return themed?.bg ?? bg
}

/** One of the choices, always the same for a name. */
export function pickByHash<Choice>(name: string, choices: readonly Choice[]): Choice {
  let hash = 0
  for (const character of name) hash = (hash * 31 + character.charCodeAt(0)) >>> 0
  return choices[hash % choices.length] as Choice
}
