/*
 * Turns particles into SVG text. `particleShape` draws one particle and `gradients` defines the
 * fills that petals, blossoms and leaves refer to by id. Both derive the ids with `gradientId`, so
 * they need the same prefix, and the particles given to `gradients` must include each leaf colour
 * that is drawn. The size and position of a particle aren't used here.
 */
import type { LeafColours, Particle } from './particles'

// Shapes of the particles, each drawn in a square of 24.

const snow = '#F6ECF8'
const light = '#FFE2A0'

/**
 * `more` is inserted directly after an attribute, so it has to start with a space.
 */
const line = (path: string, colour: string, width: number, more = '') =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round"${more}/>`

/** Repeats a drawing around the centre, as in a snow crystal or flower. */
const around = (count: number, drawing: string) => Array.from({ length: count }, (_, index) =>
  `<g transform="rotate(${index * 360 / count} 12 12)">${drawing}</g>`).join('')

/**
 * One arm from the centre to the top, repeated every 60 degrees.
 */
const flake = around(6, line('M12 12V1M9.4 2.6 12 5l2.6-2.4M9.6 6 12 8.2 14.4 6', snow, 1.4))

/**
 * Right half of the outline, from the tip at the top down to the stalk.
 */
const mapleHalf = [
  [12, 1], [13.9, 4.8], [15.9, 3.9], [15.2, 9.1], [18.1, 6.3], [19, 8.1],
  [22.6, 7.4], [21.3, 11], [23, 12.4], [17.9, 16.2], [18.5, 18.4], [12.5, 17.5],
] as const
/**
 * Mirrors each point at x = 12, so [22.6, 7.4] becomes [1.4, 7.4]. The mirrored points are
 * reversed because the outline continues from the bottom up the left side.
 */
const mapleOutline = `M${[...mapleHalf, ...mapleHalf.map(([x, y]) => [24 - x, y]).reverse()].join('L')}z`

const leafShapes = {
  maple: {
    outline: mapleOutline,
    width: 1.2,
    veins: 'M12 4.5V17M12 10.5 14.2 6.8M12 10.5 9.8 6.8M12 14 19.4 9.6M12 14 4.6 9.6M12 16.2 17 15.4M12 16.2 7 15.4',
    stalk: 'M12 17.5Q12 20.5 13.4 23',
  },
  oval: {
    outline: 'M12 1C17.6 5.8 18.8 13 12 20.6 5.2 13 6.4 5.8 12 1z',
    width: 0.8,
    veins: 'M12 4V20M12 9 15.2 6.6M12 12.6 8 9.6M12 16 16.2 12.6',
    stalk: 'M12 20.6Q12 22 12.8 23.4',
  },
}

/** Draws a leaf whose halves have different colours. */
function leaf(kind: keyof typeof leafShapes, { edge, vein }: LeafColours, halves: string): string {
  const { outline, width, veins, stalk } = leafShapes[kind]
  // The stalk comes first, so that the leaf covers its upper end, and the veins come last to lie
  // on top.
  return line(stalk, edge, 1.2)
    + `<path d="${outline}" fill="url(#${halves})" stroke="${edge}" stroke-width="${width}" stroke-linejoin="round"/>`
    + line(veins, vein, 0.8, ' opacity=".75"')
}

const petal = (blush: string) =>
  `<path d="M12 22C7 19 4.4 13 5.2 8.4 5.9 4.4 8.6 2 10.8 2L12 4.4 13.2 2c2.2 0 4.9 2.4 5.6 6.4C19.6 13 17 19 12 22z" fill="url(#${blush})" stroke="#E2577F" stroke-width=".6"/>`
  + line('M12 18.5V11', '#F7B3C6', 0.8)

/**
 * Transforms apply from right to left: the lower end of the petal at (12, 22) moves to the origin,
 * is scaled there, and then moves to the centre. The rotations by 72 degrees therefore fan the
 * petals out from that point. Their tops reach y = 12 - 20 * 0.55 = 1, still inside the square.
 */
const blossom = (blush: string) =>
  around(5, `<g transform="translate(12 12) scale(.55) translate(-12 -22)">${petal(blush)}</g>`)
  + '<circle cx="12" cy="12" r="2" fill="#F7D27A"/><g fill="#E9B04A"><circle cx="11.3" cy="11.5" r=".5"/><circle cx="12.7" cy="12.4" r=".5"/></g>'

/** Returns the id of a gradient. There is one for each colour of leaves, and one for all petals. */
const gradientId = (prefix: string, leaf?: LeafColours) => leaf ? `${prefix}-${leaf.edge.slice(1)}` : prefix

/** Gradients that the shapes refer to. */
export function gradients(idPrefix: string, particles: Particle[]): string {
  // Keeps one entry for each edge colour, since several leaves share a colour and an id must be
  // unique. Leaves with the same edge colour must also have the same vein colour, because the id
  // contains only the edge.
  const leaves = new Map(particles.flatMap(({ leaf }) => leaf ? [[leaf.edge, leaf]] : []))
  // Two stops at the same offset give a sharp border in the middle instead of a gradual change.
  const halves = [...leaves.values()].map(leaf => `<linearGradient id="${gradientId(idPrefix, leaf)}">`
    + `<stop offset=".5" stop-color="${leaf.edge}"/><stop offset=".5" stop-color="${leaf.vein}"/></linearGradient>`)
  // The gradient of the petals is always included, even if no particle uses it.
  return `<linearGradient id="${idPrefix}" x2="0" y2="1"><stop stop-color="#FFD3E0"/><stop offset="1" stop-color="#F2648C"/></linearGradient>`
    + halves.join('')
}

export function particleShape({ kind, leaf: leafColours }: Particle, idPrefix: string): string {
  const gradient = gradientId(idPrefix, leafColours)
  switch (kind) {
    case 'dot': return `<circle cx="12" cy="12" r="12" fill="${snow}" opacity=".8"/>`
    case 'flake': return flake
    case 'petal': return petal(gradient)
    case 'blossom': return blossom(gradient)
    case 'star': return `<path d="M12 0c.9 8 4 11.1 12 12-8 .9-11.1 4-12 12-.9-8-4-11.1-12-12C8 11.1 11.1 8 12 0z" fill="${light}"/>`
    case 'glow': return `<circle cx="12" cy="12" r="12" fill="${light}"/>`
    // Only the two kinds of leaves get here. Without leaf colours they are drawn as nothing.
    default: return leafColours ? leaf(kind, leafColours, gradient) : ''
  }
}
