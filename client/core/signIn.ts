import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'
import { isNative } from './platform'

const tokenKey = 'session'

/** Opens the phone's key store, which can be read only on this device and only while it is unlocked. */
export async function openSecureStore() {
  const { KeychainAccess, SecureStorage } = await import('@aparajita/capacitor-secure-storage')
  await SecureStorage.setKeyPrefix('ruvo_')
  await SecureStorage.setSynchronize(false)
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.whenUnlockedThisDeviceOnly)
  // The plugin has every property, even `then`. So wrap it, or `await` would treat it as a promise that never settles.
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
    // The token is useless once the server has ended the session or it has expired.
  }
}

export const readerKey = 'ruvo.reader'

/** Returns the id of the last reader who signed in on this device, unless they have signed out. */
export const lastReaderId = () => readStoredJson<string>(readerKey)
export const rememberReader = (id: string | null) => writeStoredJson(readerKey, id)

const signOutKey = 'ruvo.signOut'

/** If the sign-out didn't reach the server, the cookie still works. Treat the reader as signed out until it does. */
export const isSignOutPending = () => readStoredJson(signOutKey) !== null
export const setSignOutPending = (isPending: boolean) => writeStoredJson(signOutKey, isPending || null)
