import type { ObjectDirective } from 'vue'

const guardedMs = 1000

/**
 * Ignores touches and clicks in the first second, for buttons that end something and appear where another button has
 * just been pressed. Keys work at once. Put the directive on all buttons of a row, since phones pass an ignored touch
 * to the nearest button.
 */
export const vTapGuard: ObjectDirective<HTMLElement> = {
  mounted({ style }) {
    style.pointerEvents = 'none'
    setTimeout(() => { style.pointerEvents = '' }, guardedMs)
  },
}
