import { expect, test } from 'vitest'
import { isTopModal, popModal, pushModal } from './modals'

test('an overlay opens above all others, and only the top one is on top', () => {
  const [sheet, dialog, popover, another] = [Symbol(), Symbol(), Symbol(), Symbol()]
  expect([sheet, dialog, popover].map(pushModal)).toEqual([20, 22, 24])
  expect([sheet, dialog, popover].map(isTopModal)).toEqual([false, false, true])

  popModal(dialog)
  popModal(dialog)
  expect(pushModal(another)).toBe(24)
  popModal(another)
  expect(isTopModal(popover)).toBe(true)
})
