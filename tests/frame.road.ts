/*
 * Goes back from the search to a scrolled home page and compares where the last card is on the
 * screen, so it needs no knowledge of which element scrolls.
 */
import { expect } from 'vitest'
import { signUp } from './support/reader'
import { road } from './support/road'

road('whoever turns back finds the page where they left it', async ({ page }) => {
  await signUp(page, 'turnsback')
  await page.setViewportSize({ width: 390, height: 500 })
  await page.goto('/home')
  await page.locator('#l0').waitFor({ state: 'detached' })
  const lastCard = page.getByText('Month', { exact: true })
  const height = async () => Math.round((await lastCard.boundingBox())?.y ?? 0)
  const unscrolled = await height()
  await lastCard.scrollIntoViewIfNeeded()
  const scrolled = await height()
  // Makes sure that the page really scrolled before its position is compared.
  expect(scrolled).toBeLessThan(unscrolled)

  await page.getByTestId('nav-search').click()
  await page.waitForURL('/search')
  await page.goBack()
  await expect.poll(height).toBe(scrolled)
})
