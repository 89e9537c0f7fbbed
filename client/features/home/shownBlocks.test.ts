/*
 * Checks which cards home shows, and in what order, on a phone and on a wider screen.
 */
import { expect, test } from 'vitest'
import { shownBlocks, type ShownBlock } from './shownBlocks'

const emptyBlocks: ShownBlock[] = ['buddy', 'readalong']

// On a phone, the second case first becomes recap, today, continue, today, since stamps and goals
// share a card; the repeated card keeps only its first place.
test.for([
  ['continue goals stamps recap buddy readalong', 'continue today recap', 'continue goals today recap'],
  ['recap stamps continue goals', 'recap today continue', 'recap today continue goals'],
  ['continue goals', 'continue today', 'continue goals'],
  ['recap', 'recap', 'recap'],
] as const)('with the blocks "%s", a phone shows "%s" and a wider screen "%s"', ([visible, phone, wider]) => {
  const keys = visible.split(' ') as Parameters<typeof shownBlocks>[0]
  const shown = (hasRoomForGoals: boolean) => shownBlocks(keys, { hasRoomForGoals, emptyBlocks }).join(' ')
  expect([shown(false), shown(true)]).toEqual([phone, wider])
})
