import type { Page } from 'playwright-core'

interface Reminder {
  id: number
  isExactNotification?: boolean
}

/** The options of all plugin methods below. */
interface PluginOptions {
  notifications: Reminder[]
  prefixedKey: string
  data: string
}

type Plugins = Record<string, Record<string, (options: PluginOptions) => unknown>>

declare global {
  interface Window {
    /** Calls a method of a plugin on the simulated phone. */
    callPlugin: (plugin: string, method: string, options?: object) => Promise<unknown>
    /** The app's listeners for events of the phone, by event name. */
    phoneListeners: Record<string, (data: object) => void>
  }
}

/** Runs the web client on this page as an Android app, with plugins that keep their data when the app restarts. */
export async function simulatePhone(page: Page) {
  /** Scheduled reminders, by id. */
  const reminders = new Map<number, Reminder>()
  const secureStorage = new Map<string, string>()
  let isActive = true
  /** The reminder whose tap started the app. */
  let launchReminder: Reminder | undefined
  let isLaunchTapPending = false

  const notifyApp = (event: string, data: object) =>
    page.evaluate(([name, value]) => window.phoneListeners[name]?.(value), [event, data] as const)

  const reportTap = (notification?: Reminder) => notifyApp('localNotificationActionPerformed', { notification })

  async function setActive(newState: boolean) {
    isActive = newState
    await notifyApp('appStateChange', { isActive })
  }

  const plugins: Plugins = {
    App: {
      addListener: () => {},
      getLaunchUrl: () => {},
      getState: () => ({ isActive }),
      minimizeApp: () => setActive(false),
      // The plugin stops reporting `appStateChange` before it closes the app.
      exitApp: () => { isActive = false },
    },
    LocalNotifications: {
      // The plugin keeps the tap that started the app until the app listens for taps.
      addListener: async () => {
        if (isLaunchTapPending) await reportTap(launchReminder)
        isLaunchTapPending = false
      },
      checkPermissions: () => ({ display: 'granted' }),
      schedule: ({ notifications }) => {
        // If a notification is exact, which is the default, the plugin opens the phone's settings. It schedules nothing
        // until the reader returns.
        if (notifications.some(({ isExactNotification }) => isExactNotification !== false)) return
        for (const reminder of notifications) reminders.set(reminder.id, reminder)
      },
      cancel: ({ notifications }) => { for (const { id } of notifications) reminders.delete(id) },
      removeDeliveredNotificationsById: () => {},
    },
    SecureStorage: {
      internalGetItem: ({ prefixedKey }) => ({ data: secureStorage.get(prefixedKey) ?? null }),
      internalSetItem: ({ prefixedKey, data }) => { secureStorage.set(prefixedKey, data) },
      internalRemoveItem: ({ prefixedKey }) => ({ success: secureStorage.delete(prefixedKey) }),
    },
    Keyboard: { addListener: () => {}, hide: () => {} },
  }

  await page.exposeFunction('callPlugin', (plugin: string, method: string, options: PluginOptions) =>
    plugins[plugin]?.[method]?.(options))
  await page.addInitScript(addBridge, Object.entries(plugins).map(([name, methods]) => ({
    name,
    methods: Object.keys(methods).map(method => ({ name: method, rtype: method === 'addListener' ? 'none' : 'promise' })),
  })))

  /** Starts the app after the system has ended it. If a tap started the app before, Android reports that tap again. */
  async function restartApp() {
    isActive = true
    isLaunchTapPending = launchReminder !== undefined
    await page.goto('/')
  }

  return {
    reminders,
    restartApp,
    async restartAppFromReminder() {
      [launchReminder] = reminders.values()
      await restartApp()
    },
    leaveApp: () => setActive(false),
    async returnFromReminder() {
      const [reminder] = reminders.values()
      await reportTap(reminder)
      await setActive(true)
    },
    pressBack: () => notifyApp('backButton', { canGoBack: true }),
  }
}

/** Adds the functions with which Capacitor connects the page to the phone. */
function addBridge(pluginHeaders: object[]) {
  window.phoneListeners = {}

  function nativeCallback(
    plugin: string, method: string, { eventName }: { eventName: string }, listener: (data: object) => void,
  ) {
    window.phoneListeners[eventName] = listener
    void window.callPlugin(plugin, method)
    const callbackId = eventName
    return callbackId
  }

  const Capacitor = { PluginHeaders: pluginHeaders, nativePromise: window.callPlugin, nativeCallback }
  Object.assign(window, { androidBridge: {}, Capacitor })
}
