import { reactive } from 'vue'
import { notificationSwitches, type Visibility, type WarningDisplay } from '@contract/keys'
import type { NotificationPrefs } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { staleGuard } from '@/core/latest'
import { changedElsewhere, readerChanged } from './events'

export { notificationSwitches as notificationSwitchKeys }

export const countEnabledNotifications = (prefs: Partial<NotificationPrefs>) =>
  notificationSwitches.filter(key => prefs[key] === true).length

interface SettingsSummary {
  notifCount: number | null
  shelvesLevel: Visibility | null
  warnDisplay: WarningDisplay | null
  warnOnAdd: boolean | null
  markInSearch: boolean | null
}

const emptySummary: SettingsSummary = {
  notifCount: null, shelvesLevel: null, warnDisplay: null, warnOnAdd: null, markInSearch: null,
}

/**
 * What other pages need to know of the settings, such as the list of them; null until it is known. The pages on which
 * they are made keep it current.
 */
export const settingsSummary = reactive<SettingsSummary>({ ...emptySummary })

const { loadFresh, invalidate } = staleGuard()

let isLoadingWarningPrefs = false

readerChanged.on(() => {
  Object.assign(settingsSummary, emptySummary)
  // What was asked for the former reader is never answered.
  isLoadingWarningPrefs = false
})

/** A page has saved something of it: what was asked before no longer counts. */
export function updateSettingsSummary(saved: Partial<SettingsSummary>) {
  invalidate()
  Object.assign(settingsSummary, saved)
}

/** Asks for all three at once. What can't be had stays as it was. */
export function loadSettingsSummary() {
  loadFresh(() => call('GET /me/notifications'))
    .then(prefs => { settingsSummary.notifCount = countEnabledNotifications(prefs) }).catch(ignoreApiError)
  loadFresh(() => call('GET /me/privacy'))
    .then(privacy => { settingsSummary.shelvesLevel = privacy.shelvesVisibility }).catch(ignoreApiError)
  void loadWarningPrefs()
}

function loadWarningPrefs() {
  return loadFresh(() => call('GET /me/warning-prefs')).then(({ display, warnOnAdd, markInSearch }) => {
    Object.assign(settingsSummary, { warnDisplay: display, warnOnAdd, markInSearch })
  }).catch(ignoreApiError)
}

/** Every book on a page may ask how its reader wants to be warned: the server is asked once. */
export function loadWarningPrefsOnce() {
  if (isLoadingWarningPrefs || settingsSummary.warnDisplay) return
  isLoadingWarningPrefs = true
  void loadWarningPrefs().finally(() => { isLoadingWarningPrefs = false })
}
changedElsewhere.on(() => { if (settingsSummary.warnDisplay) void loadWarningPrefs() })
