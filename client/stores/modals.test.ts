/*
 * Checks layer numbers and the topmost overlay while overlays open and close.
 */
import { expect, test } from 'vitest'
import { isTopModal, popModal, pushModal } from './modals'

test('a new overlay gets a higher layer than all open ones', () => {
  const [sheet, dialog, popover, another] = [Symbol(), Symbol(), Symbol(), Symbol()]
  expect([sheet, dialog, popover].map(pushModal)).toEqual([20, 22, 24])
  expect([sheet, dialog, popover].map(isTopModal)).toEqual([false, false, true])

  popModal(dialog)
  popModal(dialog)
  // The repeated removal changed nothing, so two overlays remain and the layer is 20 + 2 * 2.
  expect(pushModal(another)).toBe(24)
  popModal(another)
  expect(isTopModal(popover)).toBe(true)
})
