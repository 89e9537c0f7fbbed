/*
 * Paints a generated cover on a canvas: background, frame, motif, title and author, then the light
 * and the shade of the spine. Positions are in the units of `coverBox`, which `inCoverBox` maps to
 * the caller's rectangle, so the same numbers serve covers of different sizes. Later layers cover
 * earlier ones, so the order of the steps matters.
 */
import type { CoverArt } from './coverArt'
import { coverMotifs, type MotifShape } from './coverMotifs'

/** Dimensions of a generated cover, for canvas and SVG. */
export const coverBox = {
  width: 100,
  height: 150,
  font: '"Cormorant Garamond", "Cormorant stand-in", Georgia, serif',
  fontWeight: 600,
  frame: { x: 5, y: 5, width: 90, height: 140, lineWidth: 1, opacity: 0.4 },
  title: { x: 50, y: 30, lineHeight: 16, size: 15.5, maxWidth: 84 },
  author: { x: 50, y: 143, size: 8.5, maxWidth: 90 },
  spineWidth: 6,
} as const

type Canvas = CanvasRenderingContext2D

export function drawCoverArt(canvas: Canvas, art: CoverArt, x: number, y: number, width: number, height: number) {
  inCoverBox(canvas, x, y, width, height, () => {
    const { frame, title, author } = coverBox
    canvas.fillStyle = art.bg
    canvas.fillRect(0, 0, coverBox.width, coverBox.height)

    canvas.globalAlpha = frame.opacity
    canvas.strokeStyle = art.ink
    canvas.lineWidth = frame.lineWidth
    canvas.strokeRect(frame.x, frame.y, frame.width, frame.height)
    // Without this reset, the motif and the texts would be as faint as the frame.
    canvas.globalAlpha = 1

    for (const shape of coverMotifs[art.motif]) drawShape(canvas, shape, art[shape.color])

    canvas.fillStyle = art.ink
    canvas.textAlign = 'center'
    canvas.textBaseline = 'alphabetic'
    canvas.font = coverFont(title.size)
    art.lines.forEach((line, index) => {
      // Three lines have their baselines at 30, 46 and 62. The canvas condenses a line wider than
      // `maxWidth` instead of letting it run over the frame.
      canvas.fillText(line, title.x, title.y + index * title.lineHeight, title.maxWidth)
    })
    canvas.font = coverFont(author.size)
    canvas.fillText(art.author, author.x, author.y, author.maxWidth)
  })
  // Called after the box is restored, since it maps the box itself. Inside the callback, offset
  // and scale would apply twice.
  drawCoverGloss(canvas, x, y, width, height)
}

/** Draws the light on a cover and the shade of its spine. */
export function drawCoverGloss(canvas: Canvas, x: number, y: number, width: number, height: number) {
  inCoverBox(canvas, x, y, width, height, () => {
    const light = canvas.createLinearGradient(0, 0, coverBox.width, coverBox.height)
    light.addColorStop(0, 'rgb(255 255 255 / 20%)')
    light.addColorStop(0.5, 'rgb(255 255 255 / 0%)')
    light.addColorStop(1, 'rgb(0 0 0 / 22%)')
    canvas.fillStyle = light
    canvas.fillRect(0, 0, coverBox.width, coverBox.height)
    canvas.fillStyle = 'rgb(0 0 0 / 12%)'
    canvas.fillRect(0, 0, coverBox.spineWidth, coverBox.height)
  })
}

export const coverFont = (size: number) => `${coverBox.fontWeight} ${size}px ${coverBox.font}`

/**
 * Runs `draw` in cover units. Moving precedes scaling, so `x` and `y` stay in the caller's units.
 * A cover of 200 by 300 gets scale 2, and a title size of 15.5 becomes 31. Restoring also drops
 * the colours, font and alignment that `draw` set.
 */
function inCoverBox(canvas: Canvas, x: number, y: number, width: number, height: number, draw: () => void) {
  canvas.save()
  canvas.translate(x, y)
  canvas.scale(width / coverBox.width, height / coverBox.height)
  draw()
  canvas.restore()
}

function drawShape(canvas: Canvas, { path, paint, width = 2, round }: MotifShape, colour: string) {
  const outline = new Path2D(path)
  if (paint === 'fill') {
    canvas.fillStyle = colour
    canvas.fill(outline)
    return
  }
  canvas.strokeStyle = colour
  canvas.lineWidth = width
  // Set for flat ends too, since the canvas keeps the cap of the previous shape.
  canvas.lineCap = round ? 'round' : 'butt'
  canvas.stroke(outline)
}
