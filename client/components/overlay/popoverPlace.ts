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
  const below = window.height - anchor.bottom
  const goesBelow = gap + height <= below - gap || anchor.top < below
  const alignsRight = anchor.left + width > window.width - margin
  return {
    ...goesBelow ? { top: anchor.bottom + gap } : { bottom: window.height - anchor.top + gap },
    ...alignsRight
      ? { right: Math.max(margin, window.width - anchor.right) }
      : { left: Math.max(margin, anchor.left) },
    origin: `${goesBelow ? 'top' : 'bottom'} ${alignsRight ? 'right' : 'left'}`,
  }
}
