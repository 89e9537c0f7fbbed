import type { Season } from '@contract/keys'
import type { Colour } from '@contract/records'

export interface Counted {
  /** Progress such as "9 of 10", in a large font. */
  count: string
  /** Text beside the count. */
  note: string
}

export interface RingBody {
  kind: 'ring'
  /** Progress from 0 to 1, or null without a goal. */
  value: number | null
  big: string
  sub: string
  status: string
}

export interface LettersBody extends Counted {
  kind: 'letters'
  tiles: { text: string, done: boolean }[]
  footer: string
}

export interface BingoBody extends Counted {
  kind: 'bingo'
  /** The 25 squares, row by row. */
  cells: { text: string, done: boolean }[]
  /** Design of the stamps. */
  stamp: string
  footer: string
}

export interface SwatchesBody extends Counted {
  kind: 'swatches'
  /** Tiles of colours or genres. Genres have no colour. */
  tiles: { name: string, hex: Colour | null, done: boolean }[]
  footer: string
}

export interface SeasonBody extends Counted {
  kind: 'season'
  stamp: Season
  earned: boolean
  tasks: { text: string, /** 0 to 1. */ fraction: number, done: boolean }[]
  footer: string
}

/** Progress of an unfinished challenge in a share image. */
export type CardBody = RingBody | LettersBody | BingoBody | SwatchesBody | SeasonBody
