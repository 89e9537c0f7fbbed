import table from './bookcases.json' with { type: 'json' }
import { skins as skinIds, type Skin as SkinId } from './keys'

export { skinIds, type SkinId }

export function isSkinId(value: unknown): value is SkinId {
  return (skinIds as readonly unknown[]).includes(value)
}

/** A place in a picture, in percent of its width (x, w) and height (y, h). */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

export interface SlotBox extends Box {
  /** Painted decoration stands here. */
  hidden?: true
}

export interface SkinGeometry {
  alt: string
  /** Fifteen places, shelf by shelf from the top, each from the left. */
  slots: readonly SlotBox[]
  /** The name plate of each shelf. */
  plates: readonly Box[]
}

// The scenes that the pictures are rendered from build their shelves from the same file.
interface SkinRecord {
  alt: string
  placeholder: string
  shelves: { y: number, h: number, slots: number[][], hidden?: number[], plate: number[] }[]
}
const records: Record<SkinId, SkinRecord> = table

function perSkin<T>(value: (record: SkinRecord) => T) {
  return Object.fromEntries(skinIds.map(skin => [skin, value(records[skin])])) as Readonly<Record<SkinId, T>>
}

export const bookcaseSkins = perSkin<SkinGeometry>(({ alt, shelves }) => ({
  alt,
  slots: shelves.flatMap(({ y, h, slots, hidden = [] }) =>
    slots.map(([x = 0, w = 0], place) => ({ x, y, w, h, ...(hidden.includes(place) && { hidden: true as const }) })),
  ),
  plates: shelves.map(({ plate: [x = 0, y = 0, w = 0, h = 0] }) => ({ x, y, w, h })),
}))

/** Shown in the place of a picture while it loads. */
export const skinPlaceholderColors = perSkin(record => record.placeholder)
