// Noise that makes stamps look printed by hand. Each stamp has four variants.

/** Seeds of the rough edge, the specks and the blotches for each variant. */
export const stampNoiseSeeds = [[3, 1, 2], [10, 6, 13], [17, 11, 24], [24, 16, 35]] as const

export const stampVariants = [0, 1, 2, 3] as const
export type StampVariant = typeof stampVariants[number]

/** Maps any whole number to one of the four variants. */
export const stampVariant = (seed: number) => ((seed % 4) + 4) % 4 as StampVariant

export const noiseFilterIds = { edge: 'rf', specks: 'sf', blotches: 'bf' }

/** SVG filters for rough edges, fine holes and large patches with little ink. The suffix is added to their ids. */
export function noiseFilters(variant: StampVariant, suffix: StampVariant | '' = ''): string {
  const [edge, specks, blotches] = stampNoiseSeeds[variant]
  const noise = (frequency: number, seed: number) =>
    `<feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="2" seed="${seed}"/>`
  /** Turns noise into black whose opacity increases as the red channel decreases. */
  const holes = (slope: number, offset: number) =>
    `<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 ${slope} 0 0 0 ${offset}"/>`
  const ids = noiseFilterIds
  const fullSize = 'x="0" y="0" width="100%" height="100%"'

  return `<filter id="${ids.edge}${suffix}" x="-10%" y="-10%" width="120%" height="120%">${noise(0.09, edge)}`
    + '<feDisplacementMap in="SourceGraphic" scale="2.4" xChannelSelector="R" yChannelSelector="G"/></filter>'
    + `<filter id="${ids.specks}${suffix}" ${fullSize}>${noise(0.85, specks)}${holes(-16, 6.1)}</filter>`
    + `<filter id="${ids.blotches}${suffix}" ${fullSize}>${noise(0.035, blotches)}${holes(-7, 3)}</filter>`
}

export const ringTextPathIds = { upper: 'tpT', lower: 'tpB' }

/** Paths of the texts on a large stamp. */
export const ringTextPaths = `<path id="${ringTextPathIds.upper}" d="M16 50a34 34 0 0 1 68 0"/>`
  + `<path id="${ringTextPathIds.lower}" d="M9.5 50a40.5 40.5 0 0 0 81 0"/>`
