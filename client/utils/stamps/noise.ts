// What makes a print look pressed by hand. There are four prints of every stamp, each with noise of its own.

/** For each print: the seeds of the rough edge, the specks and the blotches. */
export const stampNoiseSeeds = [[3, 1, 2], [10, 6, 13], [17, 11, 24], [24, 16, 35]] as const

export const stampVariants = [0, 1, 2, 3] as const
export type StampVariant = typeof stampVariants[number]

/** Any whole number names one of the four prints. */
export const stampVariant = (seed: number) => ((seed % 4) + 4) % 4 as StampVariant

/** Edges that wobble like worn rubber, fine holes, and large patches with little ink. The suffix ends the ids. */
export function noiseFilters(variant: StampVariant, suffix: StampVariant | '' = ''): string {
  const [edge, specks, blotches] = stampNoiseSeeds[variant]
  const noise = (frequency: number, seed: number) =>
    `<feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="2" seed="${seed}"/>`
  /** Black that is the more opaque the less red there is in the noise. */
  const holes = (slope: number, offset: number) =>
    `<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 ${slope} 0 0 0 ${offset}"/>`
  const overTheBox = 'x="0" y="0" width="100%" height="100%"'

  return `<filter id="rf${suffix}" x="-10%" y="-10%" width="120%" height="120%">${noise(0.09, edge)}`
    + '<feDisplacementMap in="SourceGraphic" scale="2.4" xChannelSelector="R" yChannelSelector="G"/></filter>'
    + `<filter id="sf${suffix}" ${overTheBox}>${noise(0.85, specks)}${holes(-16, 6.1)}</filter>`
    + `<filter id="bf${suffix}" ${overTheBox}>${noise(0.035, blotches)}${holes(-7, 3)}</filter>`
}

/** The lines on which the texts of a large stamp stand. */
export const ringTextPaths = '<path id="tpT" d="M16 50a34 34 0 0 1 68 0"/><path id="tpB" d="M9.5 50a40.5 40.5 0 0 0 81 0"/>'
