import type { ObjectDirective } from 'vue'

/** In milliseconds. */
const freshness = 1000

/**
 * For buttons that end something and appear where another one has just been pressed: whoever presses that once more
 * doesn't mean these. They take no finger or mouse at first; keys work at once. It goes on all that stand side by side,
 * since a phone gives a touch to the nearest that takes it.
 */
export const vTapGuard: ObjectDirective<HTMLElement> = {
  mounted({ style }) {
    style.pointerEvents = 'none'
    setTimeout(() => { style.pointerEvents = '' }, freshness)
  },
}
