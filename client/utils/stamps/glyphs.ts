// The motifs of the stamps, each in a square of 100 and within 29 units of its centre. White parts are printed, and
// black ones stay blank. Lines are as thick as if they were cut from rubber.

const white = '#fff'
const black = '#000'

const shape = (path: string, colour = white) => `<path d="${path}" fill="${colour}"/>`
const disc = (x: number, y: number, r: number, colour = white) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${colour}"/>`
const oval = (x: number, y: number, rx: number, ry: number, tilt = 0) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${white}" transform="rotate(${tilt} ${x} ${y})"/>`
const line = (path: string, width: number, colour = white, end = 'round') =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="${end}" `
  + 'stroke-linejoin="round"/>'

const drawing = (...parts: string[]) => parts.join('')
const turned = (degrees: number, drawing: string) => `<g transform="rotate(${degrees} 50 50)">${drawing}</g>`
const aroundCentre = (count: number, drawing: string) =>
  Array.from({ length: count }, (_, index) => turned(index * 360 / count, drawing)).join('')
/** Scales a drawing, and moves its centre to a point. */
const placed = (x: number, y: number, scale: number, drawing: string) =>
  `<g transform="translate(${x} ${y}) scale(${scale}) translate(-50 -50)">${drawing}</g>`
const mirrored = (drawing: string) => `${drawing}<g transform="matrix(-1 0 0 1 100 0)">${drawing}</g>`

const sparkle = (x: number, y: number, r: number) => {
  const waist = r / 5
  return shape(`M${x} ${y - r}Q${x + waist} ${y - waist} ${x + r} ${y}Q${x + waist} ${y + waist} ${x} ${y + r}`
    + `Q${x - waist} ${y + waist} ${x - r} ${y}Q${x - waist} ${y - waist} ${x} ${y - r}z`)
}

const heart = 'M50 71C37 61 27 53 27 42.5C27 35 32.5 30 39 30C43.5 30 47.5 32.5 50 36.5'
  + 'C52.5 32.5 56.5 30 61 30C67.5 30 73 35 73 42.5C73 53 63 61 50 71z'

export const winter = drawing(...[0, 60, 120].map(degrees =>
  turned(degrees, line('M50 26v48M43.5 27l6.5 6.5 6.5-6.5M43.5 73l6.5-6.5 6.5 6.5', 3.2))))

export const spring = drawing(aroundCentre(5, disc(50, 38, 9)), disc(50, 50, 5, black), disc(50, 50, 2))

export const summer = drawing(disc(50, 50, 11), aroundCentre(8, line('M50 34v-9', 3.4)))

export const autumn = drawing(
  line('M50 62Q50.5 71 53.5 77', 3),
  shape(
    'M50 22L54.5 30.5L59 28.5L57.5 40L65 33.5L67 37.5L76 36L73 44L77.5 47.5L66.5 56L68 61.5L50 64'
    + 'L32 61.5L33.5 56L22.5 47.5L27 44L24 36L33 37.5L35 33.5L42.5 40L41 28.5L45.5 30.5z',
  ),
  line('M50 33V66M50 47L60.5 40.5M50 47L39.5 40.5M50 57L65 49.5M50 57L35 49.5', 2, black),
)

/** The open book under the moon. */
export const basis = drawing(
  shape('M53 22a8 8 0 1 0 6 12a7.2 7.2 0 0 1-6-12z'),
  mirrored(drawing(
    shape('M50 48.5C45.5 43 37.5 41.5 26.5 42.5V64.5C37.5 63.5 45.5 65.5 50 71z'),
    line('M31 49Q38.5 48.5 44.5 52M31 54.5Q38.5 54 44.5 57.5M31 60Q38.5 59.5 44.5 63', 2, black),
  )),
  line('M50 46V72', 2.4, black, 'butt'),
)

/** The heart with the arrow. */
export const romance = placed(50, 50, 0.94, drawing(
  placed(49, 50, 0.88, shape(heart)),
  line('M24 67L76 33', 8, black, 'butt'),
  line('M30 63L68 38.2', 2.8),
  line('M75.5 33.3L71.5 44.2L64 32.8z', 4, black),
  shape('M75.5 33.3L71.5 44.2L64 32.8z'),
  line('M30 63L24.5 61M30 63L29 69M35 59.8L29.5 57.8M35 59.8L34 65.8', 2.6),
))

/** The skull with a heart for an eye. */
export const dark = drawing(
  disc(50, 43.5, 20.5),
  shape('M38 56H62V68Q62 73 57 73H43Q38 73 38 68z'),
  disc(41.5, 45, 5.4, black),
  placed(58.5, 45.5, 0.27, shape(heart, black)),
  shape('M50 51.5L53 57H47z', black),
  line('M40.5 62Q50 66.5 59.5 62', 1.8, black),
  line('M43.5 61V70M47.8 62.5V71M52.2 62.5V71M56.5 61V70', 1.7, black),
)

/** The heart with the sword. The heart is wider than that of `romance`, so that it shows on both sides of the blade. */
export const romantasy = drawing(
  shape(
    'M50 74C36.5 64.5 26 57 26 47C26 40 31 36.5 37 36.5C43 36.5 48 41 50 46'
    + 'C52 41 57 36.5 63 36.5C69 36.5 74 40 74 47C74 57 63.5 64.5 50 74z',
  ),
  shape('M44 35V70L50 80L56 70V35z', black),
  shape('M46.2 34H53.8V69.5L50 77L46.2 69.5z'),
  line('M50 40V67', 1.7, black),
  line('M41.5 33.5H58.5', 4),
  line('M50 32V26', 3.8),
  disc(50, 24.5, 3.3),
  sparkle(34, 30, 4.5),
  sparkle(66, 30, 4.5),
)

/** The sword in its laurels. */
export const fantasy = drawing(
  shape('M50 21L54.2 28V59H45.8V28z'),
  line('M50 30V56', 1.9, black),
  line('M41.5 60H58.5', 4.2),
  line('M50 61V70', 3.8),
  disc(50, 73.5, 3.6),
  mirrored(drawing(...[24, 53, 82, 111, 140].map(degrees => turned(degrees, oval(50, 26, 6, 3, 25))))),
)

/** The shooting star. */
export const ya = drawing(
  shape('M58 24L62.6 35L74.5 36L65.5 43.8L68.3 55.4L58 49.2L47.7 55.4L50.5 43.8L41.5 36L53.4 35z'),
  line('M42 49.5L28 63M47.5 59.5L36 71M37.5 42L29 50.5', 3.2),
  sparkle(35, 32.5, 4.8),
  sparkle(65.5, 66.5, 4.8),
)

/** The toadstool. */
export const cozy = drawing(
  shape('M30.5 51C30.5 39 39 30 50 30S69.5 39 69.5 51Q69.5 54 66.5 54H33.5Q30.5 54 30.5 51z'),
  line('M33 49.8H67', 1.8, black),
  disc(41.5, 42, 3.4, black),
  disc(51.5, 36.5, 2.9, black),
  disc(59.5, 43.2, 3.1, black),
  shape('M45 53.5H55Q54.5 63 58.5 70Q58.5 74 50 74T41.5 70Q45.5 63 45 53.5z'),
  mirrored(shape('M40.5 73Q30.5 73.5 28.5 63Q38 63 40.5 73z')),
  sparkle(33, 31, 4.4),
  sparkle(67, 31, 4.4),
)

/** The fingerprint under the glass. */
export const thriller = drawing(
  line('M57.5 57.5L68.5 68.5', 7),
  line('M28 45a17 17 0 1 1 34 0a17 17 0 1 1-34 0z', 4.5),
  line('M45 44.5V49M41 52.5V44.5a4 4 0 0 1 8 0V50.5M37 50V44.5a8 8 0 0 1 16 0V47.5M36 37.5a12 12 0 0 1 18 0', 2),
)

/** The spider on its thread. */
export const horror = drawing(
  line('M50 20V40', 1.6),
  disc(50, 41.5, 5.5),
  oval(50, 55.5, 9, 11),
  disc(47.9, 41, 1.4, black),
  disc(52.1, 41, 1.4, black),
  shape('M50 49.5L53.5 55.5L50 61.5L46.5 55.5z', black),
  mirrored(line(
    'M43 47.5L35.5 41L32 30.5M42 52.5L31 49L24.5 41M42 57.5L31 59L26 67M44 62.5L37.5 66.5L35.5 74', 2.5,
  )),
)

/** The planet, in front of one half of its ring and behind the other. */
export const scifi = drawing(
  turned(-20, drawing(
    line('M23 50a27 7.5 0 0 1 54 0', 3),
    disc(50, 50, 16.5, black),
    disc(50, 50, 14.5),
    line('M36 40.5Q50 44.5 64 40.5M34 46.5Q50 51 66 46.5', 2, black),
    line('M23 50a27 7.5 0 0 0 54 0', 7, black, 'butt'),
    line('M23 50a27 7.5 0 0 0 54 0', 3),
  )),
  sparkle(34, 31.5, 5),
  sparkle(66, 68.5, 5),
  disc(61, 27.5, 1.7),
  disc(38, 72, 1.7),
)

/** A day off: the bookmark that pauses. */
export const freeze = drawing(
  shape('M38 28H62V72L50 62L38 72z'),
  line('M46 37V51M54 37V51', 3.6, black, 'butt'),
)
