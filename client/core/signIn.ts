import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'
import { isNative } from './platform'

const tokenKey = 'session'

/** The phone's key store, readable on this device alone and only while it is unlocked. */
export async function openSecureStore() {
  const { KeychainAccess, SecureStorage } = await import('@aparajita/capacitor-secure-storage')
  await SecureStorage.setKeyPrefix('ruvo_')
  await SecureStorage.setSynchronize(false)
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.whenUnlockedThisDeviceOnly)
  // The plugin answers every name, `then` too: bare, a promise would take it for another promise and wait forever.
  return { store: SecureStorage }
}

export async function readSessionToken(): Promise<string | null> {
  if (!isNative()) return null
  try {
    const { store } = await openSecureStore()
    const token = await store.get(tokenKey)
    return typeof token === 'string' && token ? token : null
  } catch {
    return null
  }
}

export async function saveSessionToken(token: string) {
  if (!isNative()) return
  const { store } = await openSecureStore()
  await store.set(tokenKey, token)
}

export async function forgetSessionToken() {
  if (!isNative()) return
  try {
    const { store } = await openSecureStore()
    await store.remove(tokenKey)
  } catch {
    // The server has ended the session, or will when it runs out.
  }
}

export const readerKey = 'ruvo.reader'

/** The id of the reader who was last signed in here, and has not signed out. */
export const lastReaderId = () => readStoredJson<string>(readerKey)
export const rememberReader = (id: string | null) => writeStoredJson(readerKey, id)

const signOutKey = 'ruvo.signOut'

/** A browser's cookie outlives a sign-out that the server never heard of: until it has, nobody is signed in. */
export const isSignOutPending = () => readStoredJson(signOutKey) !== null
export const setSignOutPending = (isPending: boolean) => writeStoredJson(signOutKey, isPending || null)
