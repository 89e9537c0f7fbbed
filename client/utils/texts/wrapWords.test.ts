/*
 * Checks splitting without `Intl.Segmenter`. The stub precedes the imports because `wrapWords`
 * creates its splitter while loading.
 */
import { expect, test, vi } from 'vitest'

test('splits texts into code points in browsers without a segmenter', async () => {
  vi.stubGlobal('Intl', {})
  const { charactersOf } = await import('@contract/characters')
  const { wordsAndSpaces } = await import('./wrapWords')
  expect(charactersOf('Zoë 📚')).toEqual(['Z', 'o', 'ë', ' ', '📚'])
  expect(wordsAndSpaces('Emma人間 失格')).toEqual(['Emma', '人', '間', ' ', '失', '格'])
})
