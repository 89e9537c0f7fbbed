/*
 * Checks when a reader is asked to stop or read on alone, starting from a card that meets every
 * condition.
 */
import { expect, test } from 'vitest'
import type { ReadCard } from '@contract/records'
import { needsStopChoice } from './sharedReads'

test('only the last participant of a buddy read must choose whether to read on alone', () => {
  const me = { me: true }
  const card = (fields: object) => ({
    kind: 'buddy', finished: false, stopped: [{}], readers: [me], hasOpenInvitation: false, ...fields,
  }) as unknown as ReadCard

  expect(needsStopChoice(card({}))).toBe(true)
  // Each card breaks exactly one condition, so dropping any single check makes `some` return true.
  expect([
    card({ stopped: [] }), card({ kind: 'club' }), card({ finished: true }), card({ readers: [me, { me: false }] }),
    card({ hasOpenInvitation: true }),
  ].some(needsStopChoice)).toBe(false)
})
