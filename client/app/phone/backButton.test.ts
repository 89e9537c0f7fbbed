// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { router } from '@/router'
import { popModal, pushModal } from '@/stores/modals'
import { answerBackButton } from './backButton'

const phone = vi.hoisted(() => ({
  press: (_: { canGoBack: boolean }) => {},
  exitApp: vi.fn(async () => {}),
}))
vi.mock('@capacitor/app', () => ({
  App: { ...phone, addListener: async (_: string, listener: typeof phone.press) => { phone.press = listener } },
}))

test('the back button closes what is open, then goes back, and leaves the app from home', async () => {
  const back = vi.spyOn(router, 'back').mockImplementation(() => {})
  const escape = vi.fn()
  window.addEventListener('keydown', ({ key }) => escape(key))
  const press = () => {
    phone.press({ canGoBack: true })
    return [escape, back, phone.exitApp].map(({ mock }) => mock.calls.length)
  }
  await answerBackButton()
  await router.push('/privacy-policy')

  const sheet = {}
  pushModal(sheet)
  expect(press()).toEqual([1, 0, 0])
  popModal(sheet)
  expect(press()).toEqual([1, 1, 0])
  await router.push('/home')
  expect(press()).toEqual([1, 1, 1])
})
