import type { App } from 'vue'
import { trackLaunch } from '@/core/launchLoads'

/** Decides when the launch layer gives way to the app. */
export function launch(app: App) {
  const gate = Promise.resolve('open')
  trackLaunch(gate)
  app.provide('launch', gate)
}
