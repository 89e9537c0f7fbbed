// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { skinIds, type SkinId } from '@contract/bookcases'
import type { CurrentUser, UserSettings } from '@contract/records'
import styles from '@/app/styles/tokens.css?raw'
import { rememberReader } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import { themeBackgrounds, themeDarkColors } from '@/utils/bookcase/themes'
import { applyTheme } from './applyTheme'

/**
 * The stub below reads this when a query is made, so set it before calling `applyTheme`. It isn't
 * reset between tests.
 */
let deviceIsDark = false

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  document.head.innerHTML = '<meta name="theme-color">'
  // A real `EventTarget` lets `useMediaQuery` add its listener. The value of `matches` is fixed
  // per query, so a later change of the variable doesn't reach it.
  vi.spyOn(window, 'matchMedia').mockImplementation(query =>
    Object.assign(new EventTarget(), { matches: deviceIsDark && query.includes('dark') }) as MediaQueryList)
})

/**
 * Spreading the dataset shows just the attributes that are set, so an expected object without
 * `theme` means that the default theme applies.
 */
const colours = () => ({
  ...document.documentElement.dataset,
  browser: document.querySelector('meta')?.content,
})

const signIn = (settings: Partial<UserSettings>) =>
  useAuthStore().$patch({ loaded: true, me: { id: 'emma', settings } as CurrentUser })

test('uses the stored theme, then the reader\'s, and resets it on sign-out', async () => {
  localStorage.setItem('ruvo.appearance', 'system')
  localStorage.setItem('ruvo.theme', 'neon')
  deviceIsDark = true
  applyTheme()
  // The stored 'neon' is no known theme, so it falls back to 'basis', which sets no attribute. The
  // appearance 'system' follows the device, which is dark here.
  expect(colours()).toEqual({ mode: 'dark', browser: '#1A0B19' })

  signIn({ appearance: 'light', theme: 'fantasy' })
  await nextTick()
  expect(colours()).toEqual({ mode: 'light', theme: 'fantasy', browser: '#0E1930' })
  expect({ ...localStorage }).toMatchObject({ 'ruvo.appearance': 'light', 'ruvo.theme': 'fantasy' })

  // `loaded` stays true and no reader is remembered, so this is a guest: both values are written
  // as null, which empties the storage.
  useAuthStore().me = null
  await nextTick()
  expect(colours()).toEqual({ mode: 'light', browser: '#46233F' })
  expect(localStorage).toHaveLength(0)
})

test('keeps the last reader\'s colours if the server can\'t be reached', async () => {
  localStorage.setItem('ruvo.appearance', 'dark')
  // With a remembered reader, being loaded without settings doesn't count as being a guest, so the
  // stored values are neither ignored nor cleared.
  rememberReader('emma')
  applyTheme()
  useAuthStore().loaded = true
  await nextTick()
  expect(colours()).toMatchObject({ mode: 'dark' })
  expect(localStorage.getItem('ruvo.appearance')).toBe('dark')
})

test('the colours for the browser\'s toolbar match the background colours in the CSS', () => {
  // Takes the '#' and six digits after the selector. This relies on the layout of the stylesheet:
  // the rule must start on a new line, with `--bg` as its first declaration.
  const backgroundOf = (selector: string) => styles.split(`\n${selector} { --bg: `)[1]?.slice(0, 7)
  const lightRule = (id: SkinId) => id === 'basis' ? '.v' : `[data-theme="${id}"] .v`
  const darkRule = (id: SkinId) => `[data-mode="dark"]${id === 'basis' ? '' : `[data-theme="${id}"]`} .v`

  const backgrounds = (rule: (id: SkinId) => string) =>
    Object.fromEntries(skinIds.map(id => [id, backgroundOf(rule(id))]))

  // `toEqual` ignores undefined values, so a theme without a rule in the CSS has to be absent from
  // the constants as well.
  expect(themeBackgrounds).toEqual(backgrounds(lightRule))
  expect(themeDarkColors).toEqual(backgrounds(darkRule))
})
