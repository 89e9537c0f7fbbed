/*
 * Tests the text and background functions of the share cards without a real canvas. The fake
 * context derives text widths from the font size alone, so the expected sizes, positions and line
 * breaks can be calculated by hand. Tests of recorded text call `textRecordingContext` first,
 * which changes the given context in place.
 */
import { expect, test } from 'vitest'
import { paintThemeBackground, type ExclusionBox } from './background'
import type { Context } from './canvas'
import { balanceTextLines, ellipsizeText, fitTextLines, fittingFontSize, shortenNames, wrapTextLines, drawFittedFigure } from './text'
import { splitFigureRuns, textRecordingContext } from './textRecording'
import { shareThemes } from './themes'

/** A canvas whose letters are half as wide as they are high, and which remembers what was written. */
function fakeCanvas(scale = 1) {
  const written: [text: string, font: string, x: number][] = []
  const ctx = {
    font: '10px sans-serif',
    textAlign: 'left',
    textBaseline: 'alphabetic',
    getTransform: () => ({ a: scale, b: 0, c: 0, d: scale, e: 0, f: 0 }),
    // Reads the size from the current font: at 10px, a letter is 5 wide. Each UTF-16 unit counts
    // as a letter.
    measureText: (text: string) => ({ width: text.length * Number(/([\d.]+)px/.exec(ctx.font)?.[1]) / 2 }),
    fillText: (text: string, x: number) => { written.push([text, ctx.font, x]) },
  }
  return { ctx: ctx as unknown as Context, written }
}

test('digits in a serif title use the sans-serif font, and the title stays centred', () => {
  const { ctx, written } = fakeCanvas()
  textRecordingContext(ctx, [])
  const title = '600 40px "Cormorant Garamond", Georgia, serif'
  ctx.font = title
  ctx.textAlign = 'center'
  // Centred at 200, the text starts at 200 − 77.2 = 122.8, and the letters follow 34.4 later.
  ctx.fillText('12 books', 200, 0)

  // The digits are 2 × 17.2 wide and the letters 6 × 20, which makes 154.4.
  expect(written).toEqual([['12', '500 34.40px Manrope, sans-serif', 122.8], [' books', title, 157.2]])
  // The font and alignment must be back to what the caller set, and measuring has to count the
  // smaller digits too.
  expect([ctx.font, ctx.textAlign, ctx.measureText('12 books').width]).toEqual([title, 'center', 154.4])

  ctx.font = '600 40px Manrope'
  ctx.fillText('12 books', 200, 0)
  expect(written.at(-1)).toEqual(['12 books', '600 40px Manrope', 200])
})

test('draws a Hebrew title with a number as a whole', () => {
  const { ctx, written } = fakeCanvas()
  textRecordingContext(ctx, [])
  ctx.font = '600 40px "Cormorant Garamond", Georgia, serif'
  // Hebrew runs from right to left, so pieces placed from left to right would put the number on
  // the wrong side.
  ctx.fillText('הארי פוטר 2', 0, 0)
  expect(written).toEqual([['הארי פוטר 2', '600 40px Manrope, Georgia, serif', 0]])
})

test.each([
  ['1,234 of 3.5', ['1,234', ' of ', '3.5']],
  ['12:30, 3/4', ['12:30', ', ', '3/4']],
  ['12 - 30', ['12', ' - ', '30']],
  ['none', ['none']],
])('the text %j is split into numbers and words: %j', (text, runs) => {
  // A comma, point, colon or slash belongs to a number only directly between digits.
  expect(splitFigureRuns(text)).toEqual(runs)
})

test('the area of a text on a card is recorded in pixels for every scale and alignment', () => {
  const boxes: ExclusionBox[] = []
  const { ctx } = fakeCanvas(3)
  textRecordingContext(ctx, boxes)
  ctx.fillText('abcd', 100, 50)
  ctx.textAlign = 'right'
  ctx.textBaseline = 'middle'
  ctx.fillText('abcd', 100, 50)
  // At scale 3, four letters are 4 × 5 × 3 = 60 pixels wide. Right alignment moves the box left by
  // this width, from 300 to 240.
  expect(boxes).toEqual([{ x: 300, y: 126, w: 60, h: 31.5 }, { x: 240, y: 135, w: 60, h: 31.5 }])
})

test('a word fits at the calculated font size, even if the browser rounds letter widths', () => {
  const { ctx } = fakeCanvas()
  // Bound before the method is replaced, or the new one would call itself.
  const evenly = ctx.measureText.bind(ctx)
  ctx.measureText = text => ({ width: text.length * Math.ceil(evenly('a').width) }) as TextMetrics
  const fontOf = (size: number) => `${size}px sans-serif`
  // At size 12, the longer word is 11 × 6 = 66 wide. Scaling in proportion gives about 10.5, where
  // letters still round up to 6, so the size has to drop further until they are 5 wide.
  ctx.font = fontOf(fittingFontSize(ctx, ['E-book', 'Non-fiction'], 58, 12, fontOf))
  expect(ctx.measureText('Non-fiction').width).toBe(55)
})

test('stars and dots in the background of a card avoid its texts', () => {
  let [stars, dots] = [0, 0]
  const gradient = { addColorStop: () => undefined }
  const ctx = new Proxy({} as Record<string, unknown>, {
    get: (own, key: string) => own[key] ?? (() => {
      // A sparkle consists of four curves, so each adds a quarter. The frame uses `arcTo` and
      // isn't counted as a dot.
      if (key === 'bezierCurveTo') stars += 1 / 4
      if (key === 'arc') dots++
      return gradient
    }),
  })
  const paint = (...boxes: ExclusionBox[]) => {
    [stars, dots] = [0, 0]
    paintThemeBackground(ctx as unknown as Context, 360, 640, shareThemes.basis, boxes)
    return [stars, dots]
  }
  expect(paint()).toEqual([8, 10])
  // The box covers the sparkle at 89% and 14%, which is at (320.4, 89.6).
  expect(paint({ x: 310, y: 80, w: 20, h: 20 })).toEqual([7, 10])
  expect(paint({ x: 0, y: 0, w: 360, h: 640 })).toEqual([0, 0])

  // The dot at (100.8, 608) is less than 12 from the right edge of the first box, at 90. The
  // second box ends at 598, more than 3 above the dot.
  const [word, under] = [{ x: 40, y: 600, w: 50, h: 16 }, { x: 80, y: 582, w: 50, h: 16 }]
  expect([paint(word), paint(under)], 'dots beside a word are left out, since they look like a full stop').toEqual([[8, 9], [8, 10]])
})

test('a figure that is too wide for a card gets smaller instead of being shortened', () => {
  const { ctx, written } = fakeCanvas()
  Object.assign(ctx, { save: () => {}, restore: () => {} })
  // At size 80, three digits are 120 wide, twice the limit, which halves the size.
  drawFittedFigure(ctx, '128', 0, 0, 60, { size: 80, colour: 'gold' })
  expect(written).toEqual([['128', expect.stringContaining(' 40px '), 0]])
})

test('texts on a card are wrapped, and shortened if necessary', () => {
  const { ctx } = fakeCanvas() // Each letter is five pixels wide.
  expect(wrapTextLines(ctx, ' one  two three ', 35)).toEqual(['one two', 'three'])
  expect(wrapTextLines(ctx, 'one two', 5)).toEqual(['one', 'two'])
  expect(wrapTextLines(ctx, ' ', 5)).toEqual([])
  // Filling the first line would give "my books so" and "far".
  expect(balanceTextLines(ctx, 'my books so far', 60)).toEqual(['my books', 'so far'])
  expect(wrapTextLines(ctx, 'les 8\u202F820 pages', 35)).toEqual(['les', '8\u202F820', 'pages'])
  expect(ellipsizeText(ctx, 'one two', 25)).toBe('one…')
  // An emoji or accented letter made of several characters stays whole, even if it is wider than
  // the limit.
  expect(ellipsizeText(ctx, '👩‍🚀 flies', 1)).toBe('👩‍🚀…')
  expect(ellipsizeText(ctx, 'e\u0301te\u0301', 1)).toBe('e\u0301…')
  expect(fitTextLines(ctx, 'one two three four five', 2, 35)).toEqual(['one two', 'three…'])
  expect(fitTextLines(ctx, 'Donaudampfschiff ahoy', 2, 35), 'a word that is wider than a line is shortened').toEqual(['Donaud…', 'ahoy'])
})

test.each([
  ['Japanese', '吾輩は猫である。名前はまだ無い。', 30, ['吾輩は猫で', 'ある。名前は', 'まだ無い。']],
  ['Chinese with quotation marks', '他说：“你好”，她说', 20, ['他说：', '“你好”，', '她说']],
  ['Japanese with Latin words', 'Sci-Fi小説と Harry Potter', 40, ['Sci-Fi小説', 'と Harry', 'Potter']],
  ['Thai', 'ฉันรักเธอ', 20, ['ฉัน', 'รัก', 'เธอ']],
  ['Korean', '82년생 김지영', 30, ['82년생', '김지영']],
])('wraps %s only where a line may end', (_, text, width, lines) => {
  const { ctx } = fakeCanvas()
  // Chinese punctuation may exceed the width: “你好”， takes 25 of 20, since a line can't start with
  // the closing marks.
  expect(wrapTextLines(ctx, text, width)).toEqual(lines)
  expect(fitTextLines(ctx, text, 1, 1000), 'the words on a line are joined without new spaces').toEqual([text])
})

test.each([
  ['a Hebrew', 'ספר Harry', ['\u200Fספר', '\u200FHarry']],
  ['an English', 'by עוז', ['\u200Eby', '\u200Eעוז']],
  ['an English', '\u2068עוז\u2069 reads', ['\u200E\u2068עוז\u2069', '\u200Ereads']],
])('keeps the direction of %s text on each line: %j', (_, text, lines) => {
  // Each line gets the direction mark of the whole text, so a line with only a Hebrew name in an
  // English text still runs from left to right. Isolated text, as in the last case, doesn't decide
  // the direction.
  expect(wrapTextLines(fakeCanvas().ctx, text, 5)).toEqual(lines)
})

test.each([
  ['Longest: Middlemarch, 6 weeks', ['Middlemarch'], 120, 'Longest: Middl…, 6 weeks'],
  ['Longest: Middlemarch, 6 weeks', ['Middlemarch'], 145, 'Longest: Middlemarch, 6 weeks'],
  ['Maximiliane and Bo read', ['Maximiliane', 'Bo'], 90, 'Maxim… and Bo read'],
  ['Maria and Maria read', ['Maria', 'Maria'], 90, 'Mar… and Mar… read'],
])('in the text %j, only the names %j are shortened', (text, names, width, shown) => {
  // A width of 120 holds 24 letters. The 29 letters of the full text fit exactly into 145.
  // Repeated names are shortened equally.
  expect(shortenNames(fakeCanvas().ctx, text, names, width)).toBe(shown)
})
