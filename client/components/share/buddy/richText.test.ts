/*
 * Tests wrapping, font shrinking and quote shortening with a fake canvas context, so that the
 * expected line breaks can be worked out by counting characters. At size 10 a character is 5 wide,
 * and a width of 60 holds 12.
 */
import { expect, test } from 'vitest'
import type { Context } from '../engine/canvas'
import { fittingTextSize, shortenQuote, wrapRichText } from './richText'

/** A canvas whose letters are half as wide as they are high. */
const ctx = {
  font: '',
  // Reads the font at the time of the call, so the code under test has to set ctx.font before it
  // measures.
  measureText: (text: string) => ({ width: text.length * Number(/([\d.]+)px/.exec(ctx.font)?.[1]) / 2 }),
} as unknown as Context

const words = (segments: Parameters<typeof wrapRichText>[1], width: number) =>
  wrapRichText(ctx, segments, width, 10).map(line => line.map(({ text }) => text))

test('text with the same font is drawn in one piece, so that Arabic words keep their order', () => {
  expect(words([{ text: 'مئة عام من العزلة' }], 60)).toEqual([['مئة عام من'], ['العزلة']])
  expect(words([{ text: 'In ' }, { text: '14', bold: true }, { text: ' days, ' }, { text: '27', bold: true }], 60))
    .toEqual([['In ', '14', ' days,'], ['27']])
})

test('a text longer than four lines gets a smaller font, down to 75%', () => {
  const sentence = (count: number) => [{ text: Array(count).fill('read').join(' ') }]
  expect(fittingTextSize(ctx, sentence(8), 60, 10)).toBe(10)
  // Twelve words need three per line, or 14 characters. These take 7 times the font size, so 8.5
  // is the first step that fits into 60.
  expect(fittingTextSize(ctx, sentence(12), 60, 10)).toBe(8.5)
  expect(fittingTextSize(ctx, sentence(99), 60, 10)).toBe(7.5)
})

test.each([
  ['Reader, I married him.', '“Reader, I married him.”'],
  ['It was the best of times, it was the worst of times', '“It was the best of times, it…”'],
])('a quote is shortened to whole words: %s', (quote, shown) => {
  expect(shortenQuote(ctx, quote, 80, 10, 2)).toBe(shown)
})
