/** The layer that covers the page until the app has started. */
export const launchLayer = () => document.getElementById('l0')
