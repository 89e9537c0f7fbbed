import { reactive } from 'vue'
import { notificationSwitches, type Visibility, type WarningDisplay } from '@contract/keys'
import type { NotificationPrefs } from '@contract/records'
import { call } from '@/core/call'
import { staleGuard } from '@/core/latest'
import { ignoreApiError } from '@/core/logErrors'
import { refetchNeeded, readerChanged } from './events'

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
 * Settings that are also used outside their own pages, for example in the overview of all settings. They are null until
 * loaded. The pages that change a setting also update it here.
 */
export const settingsSummary = reactive<SettingsSummary>({ ...emptySummary })

const { loadFresh, invalidate } = staleGuard()

let isLoadingWarningPrefs = false

readerChanged.on(() => {
  Object.assign(settingsSummary, emptySummary)
  // Calls of the previous reader never settle, so `finally` doesn't reset this.
  isLoadingWarningPrefs = false
})

/** Updates the summary after a page has saved settings, and marks pending loads as stale. */
export function updateSettingsSummary(saved: Partial<SettingsSummary>) {
  invalidate()
  Object.assign(settingsSummary, saved)
}

/** Loads all three kinds of settings at once. Those that fail to load stay as they were. */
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

/** Loads the content warning settings only once, although every book on a page may call this. */
export function loadWarningPrefsOnce() {
  if (isLoadingWarningPrefs || settingsSummary.warnDisplay) return
  isLoadingWarningPrefs = true
  void loadWarningPrefs().finally(() => { isLoadingWarningPrefs = false })
}
refetchNeeded.on(() => { if (settingsSummary.warnDisplay) void loadWarningPrefs() })
