/*
 * Checks that a redirect is only accepted as a single string with exactly one leading slash, so a
 * repeated parameter gives undefined even if its values are paths.
 */
import { expect, test } from 'vitest'
import { safeRedirectPath, type RouteQueryValue } from './query'

test.each<[RouteQueryValue, string | undefined]>([
  ['/challenges/season?a=b', '/challenges/season?a=b'], ['/', '/'],
  ['//evil.example', undefined], ['/\\evil.example', undefined], ['https://evil.example', undefined],
  ['challenges', undefined], ['', undefined], [undefined, undefined], [['/a', '/b'], undefined],
])('the redirect %j in a query results in the path %s', (value, path) => expect(safeRedirectPath(value)).toBe(path))
