/** The layer that the start page shows before there is an app. */
export const launchLayer = () => document.getElementById('l0')
