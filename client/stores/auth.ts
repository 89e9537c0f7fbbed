import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Calls } from '@contract/calls'
import type { CurrentUser, SignedIn, UserSettings } from '@contract/records'
import { ApiError, abandonPendingCalls, isNetworkError, setSessionToken } from '@/core/api'
import { call } from '@/core/call'
import { staleGuard } from '@/core/latest'
import { dedupeDuringLaunch, forgetLaunchLoads } from '@/core/launchLoads'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { storeRecentSearches } from '@/core/recentSearches'
import {
  forgetSessionToken, lastReaderId, setSignOutPending, rememberReader, saveSessionToken, isSignOutPending,
} from '@/core/signIn'
import { readerChanged } from './events'

export interface Registration {
  email: string
  username: string
  displayName: string
  password: string
}

export type ProfileChange = Calls['PATCH /me']['body']

/** Who leaves doesn't wait longer for the server to hear of it, in milliseconds: it can be told later. */
const signOutTimeoutMs = 5000

/** Who is signed in. */
export const useAuthStore = defineStore('auth', () => {
  const me = ref<CurrentUser | null>(null)
  const loaded = ref(false)
  const signedIn = computed(() => me.value !== null)
  const settings = computed(() => me.value?.settings ?? null)
  /** The server could not say at the start who is here. As soon as it can, the app starts afresh. */
  const isReaderUnknown = ref(false)

  /** The answer to a deletion got lost: that the session has ended tells that the account was deleted. */
  const isDeletionUnconfirmed = ref(false)

  let patches = new OptimisticSequencer<UserSettings>()
  const { loadFresh, invalidate } = staleGuard()
  /** Moves on with every sign-in and sign-out: what `/me` answered before no longer counts. */
  let sessionChanges = 0

  function setReader(user: CurrentUser) {
    const previousId = me.value?.id ?? lastReaderId()
    if (previousId && previousId !== user.id) clearReaderData()
    rememberReader(user.id)
    me.value = user
    return user
  }

  async function removeReader() {
    const previousId = me.value?.id ?? lastReaderId()
    rememberReader(null)
    me.value = null
    if (previousId) clearReaderData()
    // Only with it can the server still be told which session has ended.
    if (!isSignOutPending()) await forgetToken()
  }

  /** Nothing of the former reader stays: not what the stores hold, nor what is still on its way. */
  function clearReaderData() {
    abandonPendingCalls()
    forgetLaunchLoads()
    // They stand on the device, whether anybody has opened the search yet or not.
    storeRecentSearches([])
    patches = new OptimisticSequencer()
    void readerChanged.trigger()
  }

  async function load(force = false): Promise<CurrentUser | null> {
    if (loaded.value && !force) return me.value
    return dedupeDuringLaunch('me', async () => {
      const changesAtStart = sessionChanges
      try {
        if (isSignOutPending()) await sendSignOut()
        const user = await loadFresh(() => call('GET /me', { survivesSignOut: true }))
        if (sessionChanges === changesAtStart) setReader(withPendingSettings(user))
      } catch (error) {
        if (sessionChanges !== changesAtStart) return me.value
        const isSignedOut = error instanceof ApiError && error.code === 'unauthorized'
        if (!isSignedOut) {
          isReaderUnknown.value ||= !loaded.value
          throw error
        }
        await removeReader()
      } finally {
        loaded.value = true
      }
      return me.value
    })
  }

  /** The reader as the server knows them, but for the settings that are being changed right now. */
  function withPendingSettings(user: CurrentUser): CurrentUser {
    if (me.value?.id !== user.id) return user
    return { ...user, settings: patches.refresh(me.value.settings, user.settings) }
  }

  const register = (body: Registration) => signIn(() => call('POST /auth/register', { body, survivesSignOut: true }))
  const login = (login: string, password: string) =>
    signIn(() => call('POST /auth/login', { body: { login, password }, survivesSignOut: true }))

  async function signIn(send: () => Promise<SignedIn>) {
    // Told of it later, the server would end the new session.
    if (isSignOutPending()) await sendSignOut()
    const user = await saveToken(await send())
    sessionChanges++
    isDeletionUnconfirmed.value = false
    loaded.value = true
    return setReader(user)
  }

  async function logout() {
    setSignOutPending(true)
    try {
      await sendSignOut()
    } finally {
      await forgetSession()
    }
  }

  /** All wait for the same call: a second one could end the session of whoever signs in after the first. */
  let pendingSignOut: Promise<void> | null = null
  const sendSignOut = () => pendingSignOut ??= (async () => {
    await call('POST /auth/logout', { survivesSignOut: true, timeoutMs: signOutTimeoutMs })
    setSignOutPending(false)
    await forgetToken()
  })().finally(() => { pendingSignOut = null })

  /** Signs out on this device alone; for a session that the server has ended already. */
  function forgetSession() {
    sessionChanges++
    return removeReader()
  }

  async function deleteAccount(password: string) {
    await call('POST /me/delete', { body: { password } }).catch(error => {
      isDeletionUnconfirmed.value ||= isNetworkError(error)
      throw error
    })
    // The server has ended all sessions. On a phone the key store takes longer than the reader, who is gone at once.
    void forgetSession()
  }

  /** Shows the change at once. It stays when the server agrees, and only what failed is taken back. */
  async function patchSettings(patch: Partial<UserSettings>) {
    if (!me.value) return
    const { id, before } = patches.begin(me.value.settings, patch)
    Object.assign(me.value.settings, patch)
    try {
      const saved = await call('PATCH /me/settings', { body: patch }).finally(invalidate)
      if (me.value) me.value.settings = patches.resolve(id, me.value.settings, saved)
    } catch (error) {
      if (me.value) me.value.settings = patches.reject(id, me.value.settings, before)
      throw error
    }
  }

  const patchProfile = (body: ProfileChange) => updateMeFrom(call('PATCH /me', { body }))

  /** A change that the server answers with the reader. The settings have a call of their own. */
  async function updateMeFrom(change: Promise<CurrentUser>) {
    const user = await change.finally(invalidate)
    me.value = { ...user, settings: me.value?.settings ?? user.settings }
    return me.value
  }

  return {
    me, loaded, signedIn, settings, isReaderUnknown, isDeletionUnconfirmed,
    load, register, login, logout, sendSignOut, forgetSession, deleteAccount, patchSettings, patchProfile, updateMeFrom,
  }
})

function forgetToken() {
  setSessionToken(null)
  return forgetSessionToken()
}

/** The phone app keeps the token of its session; a browser has a cookie and is given none. */
async function saveToken({ token, ...user }: SignedIn): Promise<CurrentUser> {
  if (token) {
    setSessionToken(token)
    await saveSessionToken(token)
  }
  return user
}
