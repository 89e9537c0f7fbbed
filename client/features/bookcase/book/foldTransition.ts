/*
 * Drives a Vue transition through the Web Animations API instead of CSS. The leave and enter hooks
 * both go through `animate`, which tells Vue by calling `done` that the pane has finished.
 */
import { prefersReducedMotion, settle } from '@/utils/browser/motion'

/** Hooks of a `<Transition mode="out-in" :css="false">` that folds one pane before it unfolds the next. */
export const foldTransition = {
  onLeave: (pane: Element, done: () => void) => animate(pane, done, {
    frames: [unfolded(pane), { height: '0', opacity: 0, transform: 'translateY(-12px)' }],
    duration: 220,
    easing: 'cubic-bezier(0.4, 0, 1, 1)',
  }),
  onEnter: (pane: Element, done: () => void) => animate(pane, done, {
    frames: [{ height: '0', opacity: 0, transform: 'translateY(16px)' }, unfolded(pane)],
    duration: 280,
    easing: settle,
  }),
}

/**
 * Measured in pixels, since these keyframes can't run to or from a height of `auto`.
 */
const unfolded = (pane: Element): Keyframe => ({ height: `${pane.clientHeight}px`, opacity: 1, transform: 'none' })

function animate(
  pane: Element, done: () => void, { frames, ...timing }: { frames: Keyframe[], duration: number, easing: string },
) {
  // With reduced motion just the opacity changes, over 120 ms, while height and position stay
  // still.
  const fadeOnly = frames.map(({ opacity = 1 }) => ({ opacity }))
  const animation = prefersReducedMotion() ? pane.animate(fadeOnly, 120) : pane.animate(frames, timing)
  animation.onfinish = done
}
