import { promiseTimeout } from '@vueuse/core'

/** After this time, the app is shown even without styles. */
const timeoutMs = 10_000

const isStyled = () => getComputedStyle(document.documentElement).getPropertyValue('--tap') !== ''

/** Retries a style sheet that failed to load, with growing delays. Browsers don't do that themselves. */
async function fetchLostStyles() {
  for (let delayMs = 500; !isStyled(); delayMs *= 2) {
    await promiseTimeout(delayMs)
    const failedLink = document.querySelector('link[rel="stylesheet"]')
    if (!failedLink) return
    const newLink = failedLink.cloneNode() as HTMLLinkElement
    const settled = new Promise(resolve => {
      newLink.onload = resolve
      newLink.onerror = resolve
    })
    failedLink.replaceWith(newLink)
    await settled
  }
}

/** Resolves when the styles have loaded or the time is up. */
export const waitForStyles = () => Promise.race([fetchLostStyles(), promiseTimeout(timeoutMs)])
