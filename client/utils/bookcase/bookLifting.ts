const swipeDistancePx = 8
const liftDelayMs = 400

/** Classifies a touch on a book: a swipe between cases, lifting the book, or still undecided. */
export function classifyPress(elapsedMs: number, dx: number, dy: number): 'swipe' | 'lift' | 'pending' {
  if (Math.hypot(dx, dy) >= swipeDistancePx) return 'swipe'
  return elapsedMs >= liftDelayMs ? 'lift' : 'pending'
}

export type EdgeSide = -1 | 0 | 1

const edgeWidthPx = 28

/** Returns the edge of the bookcase at which a lifted book is held, or 0. */
export function edgeZone(coordinate: number, start: number, end: number): EdgeSide {
  if (coordinate < start || coordinate > end) return 0
  if (coordinate <= start + edgeWidthPx) return -1
  return coordinate >= end - edgeWidthPx ? 1 : 0
}

const firstStepDelayMs = 500
const nextStepDelayMs = 700

/** Turns to the next case repeatedly while a lifted book is held at an edge. */
export function createEdgePager(step: (side: -1 | 1) => void) {
  let side: EdgeSide = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  return {
    get side() { return side },
    set(newSide: EdgeSide) {
      if (newSide === side) return
      clearTimeout(timer)
      side = newSide
      if (newSide === 0) return
      const stepRepeatedly = () => {
        timer = setTimeout(stepRepeatedly, nextStepDelayMs)
        step(newSide)
      }
      timer = setTimeout(stepRepeatedly, firstStepDelayMs)
    },
  }
}
