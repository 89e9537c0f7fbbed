import type { Colour } from '@contract/records'

export interface AvatarColors {
  bg: string
  ink: string
}

interface AvatarPair extends AvatarColors {
  bg: Colour
  ink: Colour
  /** The corresponding colours of the reader's theme. */
  themed?: AvatarColors
}

const mauve: AvatarPair = { bg: '#B88AA8', ink: '#2A1228', themed: { bg: 'var(--c3)', ink: '#2A1228' } }
const aubergine: AvatarPair = { bg: '#46233F', ink: '#FFFFFF', themed: { bg: 'var(--c1)', ink: 'var(--on)' } }
const honey: AvatarPair = { bg: '#D9A957', ink: '#2A1228', themed: { bg: 'var(--c4)', ink: '#2A1228' } }
const sand: AvatarPair = { bg: '#EBCB9C', ink: '#2A1228' }
const plum: AvatarPair = { bg: '#7C3D6C', ink: '#FFFFFF', themed: { bg: 'var(--c2)', ink: 'var(--on)' } }
const clay: AvatarPair = { bg: '#C9795A', ink: '#FFFFFF' }

/** Colours of a person's initial, always the same for a name. Use `hex` on a canvas, which has no theme colours. */
export function avatarColors(name: string, hex = false): AvatarColors {
  const { themed, bg, ink } = pickByHash(name, [mauve, aubergine, honey, sand, plum, clay])
  return hex || !themed ? { bg, ink } : themed
}

/** Background of the initial of a person without a known user name. */
export function nameColor(name: string): string {
  const { themed, bg } = pickByHash(name, [plum, honey, mauve, aubergine, clay])
  return themed?.bg ?? bg
}

/** Returns one of the choices, always the same for a name. */
export function pickByHash<Choice>(name: string, choices: readonly Choice[]): Choice {
  let hash = 0
  for (const character of name) hash = (hash * 31 + character.charCodeAt(0)) >>> 0
  return choices[hash % choices.length] as Choice
}
