import type { SkinId } from '@contract/bookcases'

/** A part of a motif. The cover is 100 units wide and 150 high. */
export interface MotifShape {
  /** SVG path data. */
  path: string
  paint: 'fill' | 'stroke'
  /** Colour of the cover in which the shape is painted. */
  color: 'mark' | 'bg'
  /** Line width, by default 2. */
  width?: number
  /** Whether the ends of the line are round. */
  round?: boolean
}

const disc = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0Z`

const fill = (path: string, color: MotifShape['color'] = 'mark'): MotifShape => ({ path, paint: 'fill', color })
const stroke = (path: string, width: number, color: MotifShape['color'] = 'mark'): MotifShape =>
  ({ path, paint: 'stroke', color, width })

/** Motifs in the lower half of generated covers. Their shapes are listed from back to front. */
export const coverMotifs = {
  moon: [fill(disc(50, 110, 17)), fill(disc(58, 105, 14), 'bg')],
  hill: [
    fill('M8 136V120C18 100 34 114 50 114C66 114 80 108 92 100V136Z'),
    fill(disc(68, 94, 7)),
  ],
  book: [
    fill('M50 98C44 93 37 92 30 94V124C37 122 44 123 50 128C56 123 63 122 70 124V94C63 92 56 93 50 98Z'),
    stroke('M50 98V128', 2, 'bg'),
  ],
  heart: [fill('M50 128C38 118 28 110 28 102C28 97 33 94 40 94C45 94 49 97 50 101C51 97 55 94 60 94C67 94 72 97 72 102C72 110 62 118 50 128Z')],
  rose: [
    fill(disc(50, 106, 15)),
    stroke(disc(50, 106, 8), 2, 'bg'),
    stroke('M50 121V135M50 131Q41 131 37 123', 2.5),
  ],
  sword: [
    fill('M50 78L53 86V122H47V86Z'),
    fill('M40 120H60A2 2 0 0 1 62 122V123A2 2 0 0 1 60 125H40A2 2 0 0 1 38 123V122A2 2 0 0 1 40 120Z'),
    fill('M48 125H52V135H48Z'),
  ],
  star: [fill('M50 90L54.4 103.4H68.5L57.1 111.7L61.5 125L50 116.8L38.5 125L42.9 111.7L31.5 103.4H45.6Z')],
  mushroom: [
    fill('M30 112C30 85 70 85 70 112Z'),
    fill('M49 112H51A5 5 0 0 1 56 117V127A5 5 0 0 1 51 132H49A5 5 0 0 1 44 127V117A5 5 0 0 1 49 112Z'),
    fill(disc(43, 103, 3), 'bg'),
    fill(disc(56, 99, 2.5), 'bg'),
  ],
  lens: [stroke(disc(46, 106, 13), 5), { ...stroke('M56 116L68 129', 6), round: true }],
  web: [stroke(`M50 88V132M28 110H72M34 94L66 126M66 94L34 126${disc(50, 110, 8)}${disc(50, 110, 16)}`, 1.5)],
  planet: [
    fill(disc(50, 110, 14)),
    stroke('M74.73 101.97A26 7 -18 1 1 25.27 118.03A26 7 -18 1 1 74.73 101.97Z', 2.5),
  ],
} satisfies Record<string, readonly MotifShape[]>

export type MotifKey = keyof typeof coverMotifs

/** Motifs for the covers of each skin. */
export const skinMotifs: Readonly<Record<SkinId, readonly MotifKey[]>> = {
  basis: ['moon', 'hill', 'book'],
  roman: ['heart', 'rose'],
  dark: ['heart', 'moon', 'rose'],
  romantasy: ['sword', 'star', 'heart'],
  fantasy: ['sword', 'hill', 'star'],
  ya: ['star', 'heart', 'moon'],
  cozy: ['hill', 'mushroom', 'rose'],
  thriller: ['hill', 'lens', 'moon'],
  horror: ['web', 'moon', 'hill'],
  scifi: ['star', 'planet', 'moon'],
}
