import { expect, test } from 'vitest'
import type { Context } from '../engine/canvas'
import { fittingTextSize, shortenQuote, wrapRichText } from './richText'

/** A canvas whose letters are half as wide as they are high. */
const ctx = {
  font: '',
  measureText: (text: string) => ({ width: text.length * Number(/([\d.]+)px/.exec(ctx.font)?.[1]) / 2 }),
} as unknown as Context

const words = (segments: Parameters<typeof wrapRichText>[1], width: number) =>
  wrapRichText(ctx, segments, width, 10).map(line => line.map(({ text }) => text))

test('a line is written in as few pieces as its fonts allow, so that Arabic words keep their order', () => {
  expect(words([{ text: 'مئة عام من العزلة' }], 60)).toEqual([['مئة عام من'], ['العزلة']])
  expect(words([{ text: 'In ' }, { text: '14', bold: true }, { text: ' days, ' }, { text: '27', bold: true }], 60))
    .toEqual([['In ', '14', ' days,'], ['27']])
})

test('a sentence that needs a fifth line is set smaller, down to three quarters', () => {
  const sentence = (count: number) => [{ text: Array(count).fill('read').join(' ') }]
  expect(fittingTextSize(ctx, sentence(8), 60, 10)).toBe(10)
  expect(fittingTextSize(ctx, sentence(12), 60, 10)).toBe(8.5)
  expect(fittingTextSize(ctx, sentence(99), 60, 10)).toBe(7.5)
})

test.each([
  ['Reader, I married him.', '“Reader, I married him.”'],
  ['It was the best of times, it was the worst of times', '“It was the best of times, it…”'],
])('of a quote so many whole words stand as there is room for: %s', (quote, shown) => {
  expect(shortenQuote(ctx, quote, 80, 10, 2)).toBe(shown)
})
