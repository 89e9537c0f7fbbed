import type { Season } from '@contract/keys'
import type { Colour } from '@contract/records'

interface Counted {
  /** How far it is, in large letters: "9 of 10". */
  count: string
  /** Stands beside the count. */
  note: string
}

export interface RingBody {
  kind: 'ring'
  /** 1 is a full ring; null without a goal. */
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
  /** 25, row by row. */
  cells: { text: string, done: boolean }[]
  /** The design of the stamps. */
  stamp: string
  footer: string
}

export interface SwatchesBody extends Counted {
  kind: 'swatches'
  /** Those of genres have no colour. */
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

/** What the picture of an unfinished challenge shows of its progress. */
export type CardBody = RingBody | LettersBody | BingoBody | SwatchesBody | SeasonBody
