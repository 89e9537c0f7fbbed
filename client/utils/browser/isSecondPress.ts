/** Maximum time and distance between the two touches of a double press. */
const [maxDelayMs, maxDistancePx] = [500, 24]

interface Press {
  x: number
  y: number
  at: number
  byFinger: boolean
  isSecond: boolean
  /** Number of click events from this press: none after scrolling, and two on a label, which forwards the click. */
  clicks: number
}

/** The latest press. */
let press: Press | null = null

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', ({ clientX: x, clientY: y, timeStamp: at, pointerType }) => {
    const isSecond = !!press?.clicks
      && at - press.at <= maxDelayMs
      && Math.hypot(x - press.x, y - press.y) <= maxDistancePx
    press = { x, y, at, byFinger: pointerType !== 'mouse', isSecond, clicks: 0 }
  }, { capture: true })
  window.addEventListener('click', () => { if (press) press.clicks++ }, { capture: true })
}

/**
 * Whether a click belongs to the second press of a double press. Browsers count mouse clicks reliably in `detail`, but
 * not touches, so a touch is compared with the previous touch.
 */
export const isSecondPress = ({ detail }: MouseEvent): boolean =>
  press?.byFinger ? detail > 0 && press.isSecond : detail > 1

/** Whether the current click was forwarded by a label to its field. */
export const isForwardedClick = (): boolean => !!press && press.clicks > 1
