import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Calls } from '@contract/calls'
import type { CurrentUser, SignedIn, UserSettings } from '@contract/records'
import { ApiError, abandonPendingCalls, isNetworkError, setSessionToken } from '@/core/api'
import { call } from '@/core/call'
import { staleGuard } from '@/core/latest'
import { dedupeDuringLaunch, stopSharingPendingLoads } from '@/core/launchLoads'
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

/** Readers who sign out don't wait longer than this for the server. The request can be repeated later. */
const signOutTimeoutMs = 5000

/** The signed-in reader with their settings. */
export const useAuthStore = defineStore('auth', () => {
  const me = ref<CurrentUser | null>(null)
  const loaded = ref(false)
  const signedIn = computed(() => me.value !== null)
  const settings = computed(() => me.value?.settings ?? null)
  /** Whether the first request for the reader failed. The app reloads as soon as the server can be reached. */
  const isReaderUnknown = ref(false)

  /** Whether the response to an account deletion got lost. If the session has then ended, the account was deleted. */
  const isDeletionUnconfirmed = ref(false)

  let patches = new OptimisticSequencer<UserSettings>()
  const { loadFresh, invalidate } = staleGuard()
  /** Counts sign-ins and sign-outs, so that earlier responses from `/me` are ignored. */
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
    // A pending sign-out request still needs the token.
    if (!isSignOutPending()) await forgetToken()
  }

  /** Clears all stores and drops pending calls, so that the next reader sees nothing of the previous one. */
  function clearReaderData() {
    abandonPendingCalls()
    stopSharingPendingLoads()
    // Recent searches are stored on the device, and the search store may not exist yet.
    storeRecentSearches([])
    patches = new OptimisticSequencer()
    void readerChanged.trigger()
  }

  async function load(force = false): Promise<CurrentUser | null> {
    if (loaded.value && !force) return me.value
    return dedupeDuringLaunch('me', loadReader)
  }

  const refetch = () => load(true)

  async function loadReader() {
    const changesAtStart = sessionChanges
    const hasSessionChanged = () => sessionChanges !== changesAtStart
    try {
      if (isSignOutPending()) await sendSignOut()
      const user = await loadFresh(() => call('GET /me', { survivesSignOut: true }))
      if (!hasSessionChanged()) setReader(withPendingSettings(user))
    } catch (error) {
      if (!hasSessionChanged()) await handleLoadError(error)
    } finally {
      loaded.value = true
    }
    return me.value
  }

  async function handleLoadError(error: unknown) {
    const isSignedOut = error instanceof ApiError && error.code === 'unauthorized'
    if (isSignedOut) return removeReader()
    const isFirstLoad = !loaded.value
    if (isFirstLoad) isReaderUnknown.value = true
    throw error
  }

  /** Returns the loaded reader with the pending changes to their settings. */
  function withPendingSettings(user: CurrentUser): CurrentUser {
    if (me.value?.id !== user.id) return user
    return { ...user, settings: patches.refresh(me.value.settings, user.settings) }
  }

  const register = (body: Registration) => signIn(() => call('POST /auth/register', { body, survivesSignOut: true }))
  const login = (login: string, password: string) =>
    signIn(() => call('POST /auth/login', { body: { login, password }, survivesSignOut: true }))

  async function signIn(send: () => Promise<SignedIn>) {
    // If the pending sign-out were sent later, it would end the new session.
    if (isSignOutPending()) await sendSignOut()
    const user = await takeTokenFromAnswer(await send())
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

  /** Callers share one request, because a second one could end the session of the next reader. */
  let pendingSignOut: Promise<void> | null = null
  const sendSignOut = () => pendingSignOut ??= (async () => {
    await call('POST /auth/logout', { survivesSignOut: true, timeoutMs: signOutTimeoutMs })
    setSignOutPending(false)
    await forgetToken()
  })().finally(() => { pendingSignOut = null })

  /** Signs out without a request, for a session that the server has already ended. */
  function forgetSession() {
    sessionChanges++
    return removeReader()
  }

  async function deleteAccount(password: string) {
    await call('POST /me/delete', { body: { password } }).catch(error => {
      isDeletionUnconfirmed.value ||= isNetworkError(error)
      throw error
    })
    // The server has ended all sessions. Don't wait for the phone's key store, which is slow.
    void forgetSession()
  }

  /** Shows the change at once, and rolls back only this change if it fails. */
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

  /** Updates the reader from the response to a change. Settings are left out, since they are changed separately. */
  async function updateMeFrom(change: Promise<CurrentUser>) {
    const user = await change.finally(invalidate)
    me.value = { ...user, settings: me.value?.settings ?? user.settings }
    return me.value
  }

  return {
    me, loaded, signedIn, settings, isReaderUnknown, isDeletionUnconfirmed,
    load, refetch, register, login, logout, sendSignOut, forgetSession, deleteAccount,
    patchSettings, patchProfile, updateMeFrom,
  }
})

function forgetToken() {
  setSessionToken(null)
  return forgetSessionToken()
}

/** Stores the session token, which only the phone app gets. Browsers use a cookie. */
async function takeTokenFromAnswer({ token, ...user }: SignedIn): Promise<CurrentUser> {
  if (token) {
    setSessionToken(token)
    await saveSessionToken(token)
  }
  return user
}
