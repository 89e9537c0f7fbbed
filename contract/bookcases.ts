import table from './bookcases.json' with { type: 'json' }
import { skins as skinIds, type Skin as SkinId } from './keys'

export { skinIds, type SkinId }

export function isSkinId(value: unknown): value is SkinId {
  return (skinIds as readonly unknown[]).includes(value)
}

/** An area of a picture, in percent of its width (x, w) and height (y, h). */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

export interface SlotBox extends Box {
  /** Whether painted decoration covers this slot. */
  hidden?: true
}

export interface SkinGeometry {
  alt: string
  /** Fifteen slots, from top to bottom and left to right. */
  slots: readonly SlotBox[]
  /** The name plate of each shelf. */
  plates: readonly Box[]
}

// The 3D scenes of the bookcases read the same JSON file.
interface SkinRecord {
  alt: string
  placeholder: string
  shelves: { y: number, h: number, slots: number[][], hidden?: number[], plate: number[] }[]
}
const records: Record<SkinId, SkinRecord> = table

function mapSkins<T>(convert: (record: SkinRecord) => T) {
  return Object.fromEntries(skinIds.map(skin => [skin, convert(records[skin])])) as Readonly<Record<SkinId, T>>
}

export const bookcaseSkins = mapSkins<SkinGeometry>(({ alt, shelves }) => ({
  alt,
  slots: shelves.flatMap(({ y, h, slots, hidden = [] }) =>
    slots.map(([x = 0, w = 0], index) => ({ x, y, w, h, ...(hidden.includes(index) && { hidden: true as const }) })),
  ),
  plates: shelves.map(({ plate: [x = 0, y = 0, w = 0, h = 0] }) => ({ x, y, w, h })),
}))

/** Background colours while the pictures load. */
export const skinPlaceholderColors = mapSkins(record => record.placeholder)
