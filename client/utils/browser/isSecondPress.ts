/** So soon, in milliseconds, and so near, in pixels, a finger comes down again for the same thing. */
const [soon, near] = [500, 24]

interface Press {
  x: number
  y: number
  at: number
  byFinger: boolean
  isSecond: boolean
  /** How many have come of it: none where a finger scrolls, and two on a label, which sends its field another. */
  clicks: number
}

/** The last one that came down. */
let press: Press | null = null

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', ({ clientX: x, clientY: y, timeStamp: at, pointerType }) => {
    const isSecond = !!press?.clicks && at - press.at <= soon && Math.hypot(x - press.x, y - press.y) <= near
    press = { x, y, at, byFinger: pointerType !== 'mouse', isSecond, clicks: 0 }
  }, { capture: true })
  window.addEventListener('click', () => { if (press) press.clicks++ }, { capture: true })
}

/**
 * Whether a press is the second of two quick ones, and meant no more than the first. Browsers count the clicks of a
 * mouse; those of a finger they count in many ways, and iPhones not at all.
 */
export const isSecondPress = ({ detail }: MouseEvent): boolean =>
  press?.byFinger ? detail > 0 && press.isSecond : detail > 1

/** Whether the click that is on its way comes of no press of its own, such as a label's for its field. */
export const isForwardedClick = (): boolean => !!press && press.clicks > 1
