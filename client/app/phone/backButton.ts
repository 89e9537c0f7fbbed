import { router } from '@/router'
import { modalStack } from '@/stores/modals'

/** Makes the phone's back button close the top overlay, or else go back, or leave the app from home. */
export async function handleBackButton() {
  const { App } = await import('@capacitor/app')

  await App.addListener('backButton', ({ canGoBack }) => {
    if (modalStack.length) window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    else if (canGoBack && router.currentRoute.value.path !== '/home') router.back()
    // After `exitApp`, no `appStateChange` would follow, so nothing would remind the reader of a running session.
    else void App.minimizeApp()
  })
}
