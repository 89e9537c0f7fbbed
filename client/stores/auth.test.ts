// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { apiRequest, authHeaders } from '@/core/api'
import { rememberReader } from '@/core/signIn'
import { fakeServer } from '@/testing/fakeServer'
import { useAuthStore } from './auth'
import { readerChanged } from './events'

/**
 * The tests spread these into their answers, so that only the changed setting stands out.
 */
const settings = { theme: 'basis', pageTurn: true, dailyGoalMinutes: 20 }
const mara = { id: 'mara', settings } as CurrentUser
const jonas = { id: 'jonas', settings } as CurrentUser

/**
 * The listener is registered once for all tests, so they share its count of calls.
 */
const onReaderChange = vi.fn()
readerChanged.on(onReaderChange)

/** Creates new stores, as after a reload. Data on the device is kept. */
function startPage() {
  setActivePinia(createPinia())
  return useAuthStore()
}

// `startPage` keeps the data on the device, so without this the reader of one test would still be
// known in the next. `mockClear` resets the count but leaves the listener registered.
beforeEach(() => {
  localStorage.clear()
  onReaderChange.mockClear()
})

/**
 * The rule for `GET /me` stays in force after the first load. Tests that want to answer a reload
 * by hand must delete it first.
 */
async function signedIn(user = mara) {
  const server = fakeServer({ 'GET /me': user })
  const auth = startPage()
  await auth.load()
  return { server, auth }
}

test('the later of two changed settings wins, whichever response arrives first', async () => {
  const { server, auth } = await signedIn()
  const first = auth.patchSettings({ theme: 'roman' })
  const firstCall = server.call('PATCH /me/settings')
  const second = auth.patchSettings({ theme: 'cozy' })
  const secondCall = server.call('PATCH /me/settings')
  // The new theme shows before the server has answered either call.
  expect(auth.settings?.theme).toBe('cozy')

  secondCall.answer({ ...settings, theme: 'cozy' })
  await second
  // This answer belongs to the older change, so its `roman` must not replace `cozy`.
  firstCall.answer({ ...settings, theme: 'roman' })
  await first
  expect(auth.settings?.theme).toBe('cozy')

  // Both calls turn off `pageTurn`, but only the first changes the theme. When the first fails,
  // the theme returns to `cozy`, while `pageTurn` stays false because the later call still asks
  // for it.
  const failing = auth.patchSettings({ theme: 'horror', pageTurn: false })
  void auth.patchSettings({ pageTurn: false })
  server.calls.at(-2)?.refuse('internal', 500)
  await expect(failing).rejects.toMatchObject({ code: 'internal' })
  expect(auth.settings).toMatchObject({ theme: 'cozy', pageTurn: false })
})

test('a stale response doesn\'t undo a changed setting', async () => {
  const { server, auth } = await signedIn()
  // Without a rule, the call stays open until the test answers it.
  delete server.rules['GET /me']
  const loading = auth.load(true)
  server.rules['PATCH /me/settings'] = { ...settings, theme: 'roman' }
  await auth.patchSettings({ theme: 'roman' })
  const overtaken = server.call('GET /me')
  // If the store asks again instead of using the overtaken answer, it gets the current settings.
  server.rules['GET /me'] = { ...mara, settings: { ...settings, theme: 'roman' } }
  overtaken.answer({ ...mara, settings: { ...settings, theme: 'basis' } })
  await loading
  expect(auth.settings?.theme).toBe('roman')
})

test('sends a sign-out that failed again before it loads the reader', async () => {
  const { server, auth } = await signedIn()
  const leaving = auth.logout()
  server.call('POST /auth/logout').dropConnection()
  await expect(leaving).rejects.toMatchObject({ code: 'offline' })
  expect(auth.signedIn).toBe(false)
  // The stores are cleared at once, although the server hasn't heard of the sign-out.
  expect(onReaderChange).toHaveBeenCalledOnce()

  // The new stores know of the unsent sign-out only through the data on the device.
  const later = startPage()
  const offline = later.load()
  server.call('POST /auth/logout').dropConnection()
  await expect(offline).rejects.toMatchObject({ code: 'offline' })
  expect(later.signedIn).toBe(false)

  // A rule of undefined still counts as a rule: the call succeeds without content, whereas a
  // missing rule would leave it open.
  server.rules['POST /auth/logout'] = undefined
  await later.load(true)
  expect(server.names().slice(-2)).toEqual(['POST /auth/logout', 'GET /me'])
  // Once delivered, the sign-out isn't sent again, so two loads now follow one another.
  await later.load(true)
  expect(server.names().slice(-2)).toEqual(['GET /me', 'GET /me'])
})

test('sends a pending sign-out with its own token before another reader signs in', async () => {
  const server = fakeServer({ 'POST /auth/login': { ...mara, token: 'of mara' } })
  const auth = startPage()
  await auth.login('mara', 'secret')
  server.rules['POST /auth/login'] = { ...jonas, token: 'of jonas' }
  const token = () => authHeaders().Authorization
  const signOut = () => server.call('POST /auth/logout')

  const leaving = auth.logout()
  signOut().dropConnection()
  await leaving.catch(() => {})
  // Mara's token outlasts her session in the app, because the server needs it to accept the
  // sign-out.
  expect([auth.signedIn, token()]).toEqual([false, 'Bearer of mara'])

  // The login fails along with the sign-out, so Jonas can't replace the token while it is still
  // needed.
  const tooEarly = auth.login('jonas', 'secret')
  signOut().dropConnection()
  await expect(tooEarly).rejects.toMatchObject({ code: 'offline' })

  const arriving = auth.login('jonas', 'secret')
  // This joins the sign-out that the login has already started. The three calls come from
  // `logout`, the failed login and this login; a fourth would be a duplicate.
  void auth.sendSignOut()
  expect(server.names()).toEqual(['POST /auth/login', ...Array<string>(3).fill('POST /auth/logout')])
  signOut().answer()
  await arriving
  expect([server.names().at(-1), token(), auth.me?.id]).toEqual(['POST /auth/login', 'Bearer of jonas', 'jonas'])
})

test('pending calls of the previous reader never settle', async () => {
  const { server, auth } = await signedIn()
  const arrived = vi.fn()
  // `arrived` is passed for success and failure alike, so either outcome would be noticed.
  apiRequest('/home').then(arrived, arrived)
  apiRequest('/shelf').then(arrived, arrived)
  auth.patchSettings({ theme: 'roman' }).then(arrived, arrived)
  void auth.load(true)
  // The calls are listed in the order in which they were sent.
  const [home, shelf, patch, me] = server.calls.slice(-4)
  await auth.forgetSession()

  server.rules['POST /auth/login'] = jonas
  await auth.login('jonas', 'secret')
  // The old calls end in different ways, by an answer, a lost connection and a refusal, and none
  // may reach the code that waits for them.
  home?.answer({})
  shelf?.dropConnection()
  patch?.refuse('internal', 500)
  me?.answer(mara)
  // Gives handlers the time to run; otherwise the next check would pass too early.
  await flushPromises()
  expect(arrived).not.toHaveBeenCalled()
  expect(auth.me).toMatchObject({ id: 'jonas', settings: { theme: 'basis' } })
})

test('clears the stores when a reader\'s session ends, but not when a guest signs in', async () => {
  const server = fakeServer()
  const guest = startPage()
  const loading = guest.load()
  // A 401 is a normal result of loading: the promise resolves, and the store counts as loaded with
  // a guest.
  server.call('GET /me').refuse('unauthorized', 401)
  await loading
  expect(guest).toMatchObject({ loaded: true, signedIn: false })
  server.rules['POST /auth/login'] = mara
  await guest.login('mara', 'secret')
  expect(onReaderChange).not.toHaveBeenCalled()

  // The device still remembers Mara from the login, so here the same 401 ends a reader's session.
  const rejected = startPage()
  const rejectedLoad = rejected.load()
  server.call('GET /me').refuse('unauthorized', 401)
  await rejectedLoad
  expect(onReaderChange).toHaveBeenCalledTimes(1)

  // Mara signs in after the session ended, which clears nothing. The second call comes from the
  // next page, which finds Jonas in her place.
  await guest.login('mara', 'secret')
  server.rules['GET /me'] = jonas
  await startPage().load()
  expect(onReaderChange).toHaveBeenCalledTimes(2)
})

test('clears the stores when another tab signs in another reader', async () => {
  const { server, auth } = await signedIn()
  // Changes the remembered reader on the device, as the other tab would, while this store still
  // holds Mara.
  rememberReader('jonas')
  server.rules['GET /me'] = jonas
  await auth.load(true)
  expect(onReaderChange).toHaveBeenCalledOnce()
})

test('a failed reload keeps the reader signed in', async () => {
  const { server, auth } = await signedIn()
  delete server.rules['GET /me']
  const load = auth.load(true)
  server.call('GET /me').refuse('internal', 500)
  await expect(load).rejects.toMatchObject({ status: 500 })
  // Without `true`, `load` returns the reader it already has. The two calls are the first load and
  // the failed reload.
  expect(await auth.load()).toMatchObject({ id: 'mara' })
  expect(server.calls).toHaveLength(2)
})
