const gap = 8
const margin = 16

interface Room {
  anchor: Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'>
  width: number
  height: number
  window: { width: number, height: number }
}

/** Position of a popover, in pixels from the given edges, and the origin of its animation. */
export interface PopoverPlace {
  top?: number
  bottom?: number
  left?: number
  right?: number
  origin: string
}

export function popoverPlace({ anchor, width, height, window }: Room): PopoverPlace {
  const roomBelow = window.height - anchor.bottom
  const fitsBelow = gap + height <= roomBelow - gap
  const hasMoreRoomBelow = roomBelow > anchor.top
  const opensBelow = fitsBelow || hasMoreRoomBelow
  const vertical = opensBelow ? { top: anchor.bottom + gap } : { bottom: window.height - anchor.top + gap }

  const reachesRightEdge = anchor.left + width > window.width - margin
  const horizontal = reachesRightEdge
    ? { right: Math.max(margin, window.width - anchor.right) }
    : { left: Math.max(margin, anchor.left) }

  const origin = `${opensBelow ? 'top' : 'bottom'} ${reachesRightEdge ? 'right' : 'left'}`
  return { ...vertical, ...horizontal, origin }
}
