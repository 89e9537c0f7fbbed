/*
 * Fills the #l0 layer from the address, the clock and the browser's languages. The picture appears
 * only once it has loaded, while the message is set without waiting for it. A module script that
 * fails to load leads to a reload once the browser is online.
 */
import type { Locale, Season } from '@contract/keys'

// Runs before the app: shows the season's image, and a message in the device's language if the app loads slowly.
const pictures: Record<Season, string> = {
  winter: '/img/winter.jpg',
  spring: '/img/lente.jpg',
  summer: '/img/zomer.jpg',
  autumn: '/img/herfst.jpg',
}

const takingLonger: Record<Locale, string> = {
  nl: 'Dit duurt langer dan normaal.',
  en: 'This is taking longer than usual.',
  de: 'Das dauert länger als sonst.',
  fr: 'Cela prend plus de temps que d’habitude.',
  es: 'Esto está tardando más de lo normal.',
  pt: 'Isto está a demorar mais do que o normal.',
  pl: 'To trwa dłużej niż zwykle.',
}

/**
 * Checks own keys only, so that a season such as "toString" in the address isn't taken for a
 * picture.
 */
const hasKey = <T extends object>(record: T, key: string | null): key is Extract<keyof T, string> =>
  key !== null && Object.hasOwn(record, key)

function seasonToShow() {
  const requested = new URLSearchParams(location.search).get('season')
  if (hasKey(pictures, requested)) return requested
  const quarters = ['winter', 'spring', 'summer', 'autumn'] as const
  // Shifting by one month groups December with January and February: December gives 12 % 12 / 3 =
  // 0 for winter, March gives 3 / 3 = 1 for spring.
  return quarters[Math.floor((new Date().getMonth() + 1) % 12 / 3)] ?? 'winter'
}

function deviceLanguage() {
  const preferred = navigator.languages?.length ? navigator.languages : [navigator.language || 'en']
  // The reader's order counts, and regions are cut off: ["sv", "fr-CA"] gives "fr".
  return preferred.map(tag => tag.toLowerCase().replace(/-.*/, '')).find(code => hasKey(takingLonger, code)) ?? 'en'
}

async function showPicture(picture: HTMLImageElement) {
  picture.src = pictures[seasonToShow()]
  // If the picture can't be loaded, this never resolves and the picture stays without its class.
  await new Promise(loaded => { picture.onload = loaded })
  await picture.decode?.().catch(() => {})
  picture.classList.add('on')
}

/** Reloads the page if a script failed to load, since the app can't start without it. */
function reloadWhenOnline() {
  setTimeout(() => navigator.onLine ? location.reload() : reloadWhenOnline(), 5000)
}

document.querySelector('script[type="module"]')?.addEventListener('error', reloadWhenOnline)

const picture = document.querySelector<HTMLImageElement>('#l0 .season')
const message = document.querySelector('#l0 .longer span')
if (picture) void showPicture(picture)
if (message) message.textContent = takingLonger[deviceLanguage() as keyof typeof takingLonger]
