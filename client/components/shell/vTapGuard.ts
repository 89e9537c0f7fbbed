import type { ObjectDirective } from 'vue'

const defaultMs = 1000

/**
 * Ignores touches and clicks in the first second, for buttons that end something and appear where another button has
 * just been pressed. Keys work at once. Put the directive on all buttons of a row, since phones pass an ignored touch
 * to the nearest button. To guard for less than a second, pass the time in milliseconds.
 */
export const vTapGuard: ObjectDirective<HTMLElement, number | undefined> = {
  mounted({ style }, { value: guardedMs = defaultMs }) {
    style.pointerEvents = 'none'
    setTimeout(() => { style.pointerEvents = '' }, guardedMs)
  },
}
