const swipeDistance = 8
const liftDelay = 400

/** What a finger on a book is about to do: turn the page, lift the book, or not to be told yet. */
export function classifyPress(elapsedMs: number, dx: number, dy: number): 'swipe' | 'lift' | 'pending' {
  if (Math.hypot(dx, dy) >= swipeDistance) return 'swipe'
  return elapsedMs >= liftDelay ? 'lift' : 'pending'
}

export type EdgeSide = -1 | 0 | 1

const edgeWidth = 28

/** At which edge of the bookcase a lifted book is held. */
export function edgeZone(coordinate: number, start: number, end: number): EdgeSide {
  if (coordinate < start || coordinate > end) return 0
  if (coordinate <= start + edgeWidth) return -1
  return coordinate >= end - edgeWidth ? 1 : 0
}

const firstStep = 500
const nextStep = 700

/** Turns from case to case while a lifted book is held at an edge. */
export function createEdgePager(step: (side: -1 | 1) => void) {
  let side: EdgeSide = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  return {
    get side() { return side },
    set(next: EdgeSide) {
      if (next === side) return
      clearTimeout(timer)
      side = next
      if (next === 0) return
      const turn = () => {
        timer = setTimeout(turn, nextStep)
        step(next)
      }
      timer = setTimeout(turn, firstStep)
    },
  }
}
