import { turns } from '../../turns'

/** Runs a request to the outside catalogue, a few at a time, so that a long list of books doesn't overrun it. */
export const inTurn = turns(6)
