import { onBeforeUnmount, watch, type Ref } from 'vue'
import { prefersReducedMotion, settle } from '@/utils/browser/motion'

interface CaseSwipe {
  /** Element with all cases, which is moved to show the current one. */
  track: Readonly<Ref<HTMLElement | null>>
  width: () => number
  count: () => number
  index: () => number
  locked: () => boolean
  /** Turns to the next or previous case. */
  turn: (step: -1 | 1) => void
}

/** Distance in pixels after which a touch is a swipe or a scroll, and no longer a tap. */
const decisionDistance = 8
const fling = { speed: 0.35, distance: 24 }
/** Milliseconds without movement after which releasing the finger no longer flings. */
const restingTime = 100
const turningPoint = 0.18
const pullAtTheEnd = 0.3

/** Lets the cases follow the finger, and settles on one when it is released. */
export function useCaseSwipe({ track, width, count, index, locked, turn }: CaseSwipe) {
  let finger: { id: number, x: number, y: number } | null = null
  let last = { x: 0, time: 0, speed: 0 }
  let dragging = false
  /** Whether the next click ends a swipe, and must not select a book. */
  let moved = false
  let offset = 0
  let frame = 0

  function show() {
    if (track.value) track.value.style.transform = `translate3d(${offset - index() * width()}px, 0, 0)`
  }

  function setTransition(transition: string) {
    if (track.value) track.value.style.transition = transition
  }

  function release() {
    finger = null
    dragging = false
    offset = 0
    cancelAnimationFrame(frame)
    frame = 0
  }

  function jump() {
    release()
    setTransition('none')
    show()
    void track.value?.offsetWidth // Force a layout, so that this jump isn't animated.
    setTransition('')
  }

  watch(track, show, { flush: 'post' })
  watch(index, (current, before) => {
    // Only animate between neighbours that still exist, since other cases aren't rendered.
    const isBeside = Math.abs(current - before) === 1 && before < count()
    if (isBeside && !prefersReducedMotion()) show()
    else jump()
  }, { flush: 'post' })
  watch(width, jump, { flush: 'post' })
  watch(locked, jump)
  onBeforeUnmount(release)

  function start({ pointerId: id, isPrimary, clientX: x, clientY: y, timeStamp: time }: PointerEvent) {
    if (!isPrimary) return
    moved = false
    if (locked() || count() < 2) return
    finger = { id, x, y }
    last = { x, time, speed: 0 }
  }

  function move(event: PointerEvent) {
    if (event.pointerId !== finger?.id) return
    // The mouse button was released outside the window.
    if (event.buttons === 0) return end(event)
    const { clientX: x, timeStamp: time } = event
    const [dx, dy] = [x - finger.x, event.clientY - finger.y]
    if (!dragging) {
      if (Math.hypot(dx, dy) <= decisionDistance) return
      // A vertical movement scrolls the page instead.
      if (Math.abs(dx) <= Math.abs(dy)) return release()
      dragging = true
      setTransition('none')
      track.value?.setPointerCapture(finger.id)
    }

    moved = true
    const beyondTheEnd = dx > 0 ? index() === 0 : index() === count() - 1
    offset = beyondTheEnd ? dx * pullAtTheEnd : dx
    last = { x, time, speed: (x - last.x) / Math.max(1, time - last.time) }
    frame ||= requestAnimationFrame(() => {
      frame = 0
      show()
    })
  }

  function end(event: PointerEvent) {
    if (event.pointerId !== finger?.id) return
    const isResting = event.timeStamp - last.time > restingTime
    const step = dragging ? stepOf(offset, isResting ? 0 : last.speed) : 0
    release()
    setTransition(prefersReducedMotion() ? 'none' : `transform .3s ${settle}`)
    if (step) turn(step)
    show()
  }

  function stepOf(distance: number, speed: number): -1 | 0 | 1 {
    const isFling = Math.abs(speed) > fling.speed && Math.abs(distance) > fling.distance
    const isFar = Math.abs(distance) > turningPoint * width()
    if (((isFar && distance < 0) || (isFling && speed < 0)) && index() < count() - 1) return 1
    if (((isFar && distance > 0) || (isFling && speed > 0)) && index() > 0) return -1
    return 0
  }

  function swallowClick(event: MouseEvent) {
    const isFromKeyboard = event.detail === 0
    if (!moved || isFromKeyboard) return
    moved = false
    event.stopPropagation()
    event.preventDefault()
  }

  return { swipe: { pointerdown: start, pointermove: move, pointerup: end, pointercancel: end }, swallowClick }
}
