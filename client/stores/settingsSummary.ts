import { reactive } from 'vue'
import { notificationSwitches, type Visibility, type WarningDisplay } from '@contract/keys'
import type { NotificationPrefs } from '@contract/records'
import { call } from '@/core/call'
import { ignoreRefusal } from '@/core/faults'
import { freshAnswers } from '@/core/latest'
import { readerChanged } from './channel'

export { notificationSwitches as notificationSwitchKeys }

export const countEnabledNotifications = (prefs: Partial<NotificationPrefs>) =>
  notificationSwitches.filter(key => prefs[key] === true).length

interface SettingsSummary {
  notifCount: number | null
  shelvesLevel: Visibility | null
  warnDisplay: WarningDisplay | null
}

const unknown: SettingsSummary = { notifCount: null, shelvesLevel: null, warnDisplay: null }

/** What the settings list says beside its rows; null until it is known. The pages behind them keep it current. */
export const settingsSummary = reactive<SettingsSummary>({ ...unknown })

const { ask, outdate } = freshAnswers()

readerChanged.on(() => Object.assign(settingsSummary, unknown))

/** A page has saved something of it: what was asked before no longer counts. */
export function noteSettings(saved: Partial<SettingsSummary>) {
  outdate()
  Object.assign(settingsSummary, saved)
}

/** Asks for all three at once. What can't be had stays as it was. */
export function loadSettingsSummary() {
  ask(() => call('GET /me/notifications'))
    .then(prefs => { settingsSummary.notifCount = countEnabledNotifications(prefs) }).catch(ignoreRefusal)
  ask(() => call('GET /me/privacy'))
    .then(privacy => { settingsSummary.shelvesLevel = privacy.shelvesVisibility }).catch(ignoreRefusal)
  ask(() => call('GET /me/warning-prefs'))
    .then(prefs => { settingsSummary.warnDisplay = prefs.display }).catch(ignoreRefusal)
}
