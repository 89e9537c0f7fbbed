/**
 * Computes where a popover goes: below its anchor if it fits there or has more room than above,
 * otherwise above. Vertical and horizontal placement are independent, and each sets one edge, so
 * the popover extends from there by its own size.
 */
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
  // Resizing the window can move the anchor out of it.
  const anchorTop = Math.min(anchor.top, window.height)
  const anchorBottom = Math.max(anchor.bottom, 0)
  const roomAbove = anchorTop
  const roomBelow = window.height - anchorBottom
  const fitsIn = (room: number) => gap + height <= room - gap
  const opensBelow = fitsIn(roomBelow) || roomBelow > roomAbove
  const fitsBesideAnchor = fitsIn(opensBelow ? roomBelow : roomAbove)
  const besideAnchor = opensBelow ? { top: anchorBottom + gap } : { bottom: window.height - anchorTop + gap }
  // With too little room on both sides, the popover keeps to the window's edge on the roomier side
  // and may cover its anchor.
  const coveringAnchor = opensBelow ? { bottom: gap } : { top: gap }
  const vertical = fitsBesideAnchor ? besideAnchor : coveringAnchor

  const reachesRightEdge = anchor.left + width > window.width - margin
  // Keeps the left margin: 800 - 16 - 700 = 84. It's negative for a popover wider than the window,
  // where the right margin wins.
  const maxDistanceFromRight = window.width - margin - width
  const horizontal = reachesRightEdge
    ? { right: Math.max(margin, Math.min(window.width - anchor.right, maxDistanceFromRight)) }
    : { left: Math.max(margin, anchor.left) }

  const origin = `${opensBelow ? 'top' : 'bottom'} ${reachesRightEdge ? 'right' : 'left'}`
  return { ...vertical, ...horizontal, origin }
}
