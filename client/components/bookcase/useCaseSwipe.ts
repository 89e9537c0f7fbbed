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
const maxTapDistance = 8
const minFlick = { pixelsPerMs: 0.35, distance: 24 }
/** If the finger rests for this many milliseconds before the release, the swipe doesn't count as fast. */
const restingTimeMs = 100
/** Share of the width after which even a slow swipe turns to the next or previous case. */
const minSwipeShare = 0.18
/** Share of the finger's movement that the first or last case follows in the direction without another case. */
const resistanceAtEnd = 0.3

/** Lets the cases follow the finger. When the finger is lifted, the same or a neighbouring case moves into view. */
export function useCaseSwipe({ track, width, count, index, locked, turn }: CaseSwipe) {
  let finger: { id: number, x: number, y: number } | null = null
  let lastMove = { x: 0, time: 0, speed: 0 }
  let isDragging = false
  /** Whether the next click ends a swipe, and must not select a book. */
  let hasMoved = false
  let offset = 0
  let frame = 0

  function showPosition() {
    if (track.value) track.value.style.transform = `translate3d(${offset - index() * width()}px, 0, 0)`
  }

  function showPositionInNextFrame() {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      showPosition()
    })
  }

  function setTransition(transition: string) {
    if (track.value) track.value.style.transition = transition
  }

  function stopFollowing() {
    finger = null
    isDragging = false
    offset = 0
    cancelAnimationFrame(frame)
    frame = 0
  }

  function jumpToCase() {
    stopFollowing()
    setTransition('none')
    showPosition()
    void track.value?.offsetWidth // Force a layout, so that this jump isn't animated.
    setTransition('')
  }

  watch(track, showPosition, { flush: 'post' })
  watch(index, (current, before) => {
    // Only animate between neighbours that still exist, since other cases aren't rendered.
    const isBeside = Math.abs(current - before) === 1 && before < count()
    if (isBeside && !prefersReducedMotion()) showPosition()
    else jumpToCase()
  }, { flush: 'post' })
  watch(width, jumpToCase, { flush: 'post' })
  watch(locked, jumpToCase)
  onBeforeUnmount(stopFollowing)

  function handlePress({ pointerId: id, isPrimary, clientX: x, clientY: y, timeStamp: time }: PointerEvent) {
    if (!isPrimary) return
    hasMoved = false
    if (locked() || count() < 2) return
    finger = { id, x, y }
    lastMove = { x, time, speed: 0 }
  }

  function handleMove(event: PointerEvent) {
    if (event.pointerId !== finger?.id) return
    const wasReleasedOutside = event.buttons === 0
    if (wasReleasedOutside) return handleRelease(event)
    const dx = event.clientX - finger.x
    const dy = event.clientY - finger.y
    if (!isDragging) {
      const mayBeTap = Math.hypot(dx, dy) <= maxTapDistance
      if (mayBeTap) return
      const isScroll = Math.abs(dx) <= Math.abs(dy)
      if (isScroll) return stopFollowing()
      startDragging(finger.id)
    }
    hasMoved = true
    const isAtEnd = dx > 0 ? index() === 0 : index() === count() - 1
    offset = isAtEnd ? dx * resistanceAtEnd : dx
    measureSpeed(event)
    showPositionInNextFrame()
  }

  function startDragging(pointerId: number) {
    isDragging = true
    setTransition('none')
    track.value?.setPointerCapture(pointerId)
  }

  function measureSpeed({ clientX: x, timeStamp: time }: PointerEvent) {
    const elapsedMs = Math.max(1, time - lastMove.time)
    lastMove = { x, time, speed: (x - lastMove.x) / elapsedMs }
  }

  function handleRelease(event: PointerEvent) {
    if (event.pointerId !== finger?.id) return
    const isResting = event.timeStamp - lastMove.time > restingTimeMs
    const speed = isResting ? 0 : lastMove.speed
    const step = isDragging ? stepAfterSwipe(offset, speed) : 0
    stopFollowing()
    setTransition(prefersReducedMotion() ? 'none' : `transform .3s ${settle}`)
    if (step) turn(step)
    showPosition()
  }

  function stepAfterSwipe(distance: number, speed: number): -1 | 0 | 1 {
    const isFlick = Math.abs(speed) > minFlick.pixelsPerMs && Math.abs(distance) > minFlick.distance
    const isFar = Math.abs(distance) > minSwipeShare * width()
    const goesToNext = (isFar && distance < 0) || (isFlick && speed < 0)
    const goesToPrevious = (isFar && distance > 0) || (isFlick && speed > 0)
    if (goesToNext && index() < count() - 1) return 1
    if (goesToPrevious && index() > 0) return -1
    return 0
  }

  function swallowClick(event: MouseEvent) {
    const isFromKeyboard = event.detail === 0
    if (!hasMoved || isFromKeyboard) return
    hasMoved = false
    event.stopPropagation()
    event.preventDefault()
  }

  const swipe = {
    pointerdown: handlePress, pointermove: handleMove, pointerup: handleRelease, pointercancel: handleRelease,
  }
  return { swipe, swallowClick }
}
