import { promiseTimeout } from '@vueuse/core'

/** So long the launch layer hides an app without styles, in milliseconds. */
const timeoutMs = 10_000

const isStyled = () => getComputedStyle(document.documentElement).getPropertyValue('--tap') !== ''

/** A style sheet gets lost without a word: it is fetched again, and where it stays lost ever less often. */
async function fetchLostStyles() {
  for (let delayMs = 500; !isStyled(); delayMs *= 2) {
    await promiseTimeout(delayMs)
    const failedLink = document.querySelector('link[rel="stylesheet"]')
    if (!failedLink) return
    const newLink = failedLink.cloneNode() as HTMLLinkElement
    const settled = new Promise(resolve => { newLink.onload = newLink.onerror = resolve })
    failedLink.replaceWith(newLink)
    await settled
  }
}

/** Settles when the app has its styles, or has to do without for now. */
export const waitForStyles = () => Promise.race([fetchLostStyles(), promiseTimeout(timeoutMs)])
