import type { Season } from '@contract/keys'
import { mulberry32 } from '@/utils/mulberry32'

export type Density = 'full' | 'tile'

export interface LeafColours {
  edge: string
  vein: string
}

/** A moving particle. Times are in seconds. A negative delay starts its animation in the middle. */
export interface Particle {
  kind: 'dot' | 'flake' | 'petal' | 'blossom' | 'maple' | 'oval' | 'star' | 'glow'
  /** In percent. */
  left: number
  /** Set only for particles that don't fall. */
  top?: number
  /** In pixels. */
  size: number
  /** Duration of falling, or of twinkling once. */
  fall: number
  delay: number
  /** Duration of one rotation, or of swaying once, while falling. */
  inner?: number
  innerDelay?: number
  leaf?: LeafColours
}

const counts: Record<Density, Record<Season, number>> = {
  full: { winter: 20, spring: 10, summer: 5, autumn: 10 },
  tile: { winter: 12, spring: 7, summer: 5, autumn: 6 },
}

/** Positions of the lanterns in the summer picture, which twinkle. */
const lanterns = [
  { left: 55, top: 31, kind: 'star', size: 6 },
  { left: 62, top: 28, kind: 'glow', size: 3 },
  { left: 94, top: 44, kind: 'glow', size: 4 },
  { left: 64, top: 36, kind: 'star', size: 8 },
  { left: 92, top: 32, kind: 'glow', size: 3 },
] as const

const leaves: LeafColours[] = [
  { edge: '#EA5A30', vein: '#F8844A' },
  { edge: '#CC3428', vein: '#E6503C' },
  { edge: '#E4462E', vein: '#F46E44' },
]

const firstSeed = 5862

/** Returns the particles of a season, which are always the same. Changing the order of random calls changes them. */
export function seasonParticles(season: Season, density: Density): Particle[] {
  const count = counts[density][season]
  const random = mulberry32(firstSeed + count)
  if (season === 'summer') return lanterns.slice(0, count).map(lantern => twinklingLantern(lantern, random))
  return Array.from({ length: count }, (_, index) => fallingParticle(season, index, random))
}

function twinklingLantern(lantern: typeof lanterns[number], random: () => number): Particle {
  const twinkleSeconds = 3.2 + random() * 2
  return { ...lantern, fall: twinkleSeconds, delay: -random() * 5 }
}

function fallingParticle(season: FallingSeason, index: number, random: () => number): Particle {
  const left = Math.round(4 + random() * 90)
  const fallSeconds = 9.5 + random() * 6.3
  const delay = -random() * fallSeconds
  return { left, fall: fallSeconds, delay, ...looks[season](index, random) }
}

type FallingSeason = Exclude<Season, 'summer'>
type Look = Omit<Particle, 'left' | 'fall' | 'delay'>

const looks: Record<FallingSeason, (index: number, random: () => number) => Look> = {
  winter: (index, random) => ({
    ...(index % 3 === 0
      ? { kind: 'dot', size: 3 + Math.round(random() * 2) }
      : { kind: 'flake', size: 8 + Math.round(random() * 7) }),
    inner: 6 + random() * 6,
    innerDelay: -random() * 3,
  }),
  spring: (index, random) => ({
    kind: index % 4 === 3 ? 'blossom' : 'petal',
    size: 11 + Math.round(random() * 3),
    ...swaying(random),
  }),
  autumn: (index, random) => ({
    kind: index % 2 === 0 ? 'maple' : 'oval',
    size: 13 + Math.round(random() * 5),
    ...swaying(random),
    leaf: leaves[index % leaves.length],
  }),
}

const swaying = (random: () => number) => ({ inner: 3 + random() * 0.9, innerDelay: -random() * 2 })
