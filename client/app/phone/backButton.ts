import { router } from '@/router'
import { modalStack } from '@/stores/modals'

/** The phone's back button closes what lies on top, then turns back, and leaves the app from home. */
export async function handleBackButton() {
  const { App } = await import('@capacitor/app')

  await App.addListener('backButton', ({ canGoBack }) => {
    if (modalStack.length) window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    else if (canGoBack && router.currentRoute.value.path !== '/home') router.back()
    else void App.exitApp()
  })
}
