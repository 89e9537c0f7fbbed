const swipeDistance = 8
const liftDelay = 400

/** Classifies a touch on a book: a swipe between cases, lifting the book, or still undecided. */
export function classifyPress(elapsedMs: number, dx: number, dy: number): 'swipe' | 'lift' | 'pending' {
  if (Math.hypot(dx, dy) >= swipeDistance) return 'swipe'
  return elapsedMs >= liftDelay ? 'lift' : 'pending'
}

export type EdgeSide = -1 | 0 | 1

const edgeWidth = 28

/** Returns the edge of the bookcase at which a lifted book is held, or 0. */
export function edgeZone(coordinate: number, start: number, end: number): EdgeSide {
  if (coordinate < start || coordinate > end) return 0
  if (coordinate <= start + edgeWidth) return -1
  return coordinate >= end - edgeWidth ? 1 : 0
}

const firstStep = 500
const nextStep = 700

/** Turns to the next case repeatedly while a lifted book is held at an edge. */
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
