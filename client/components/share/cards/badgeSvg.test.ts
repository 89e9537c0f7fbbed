/*
 * Tests which rings badgeSvg draws and which icon it falls back to, by looking at the SVG text.
 */
import { expect, test } from 'vitest'
import { badgeSvg, type BadgeSvgOptions } from './badgeSvg'

const badge = { icon: 'flame', levels: 4, level: 2 }
const ringColours = (options: BadgeSvgOptions) =>
  [...badgeSvg(badge, 100, options).matchAll(/fill="none" stroke="(#\w+)" stroke-width="[\d.]+"\/>/g)].map(([, colour]) => colour)

test('a badge on a card can leave out the rings of unreached levels', () => {
  expect(ringColours({ gold: true })).toEqual(['#46233F', '#D9A957', '#E3D2DD', '#E3D2DD'])
  expect(ringColours({ unreached: false })).toEqual(['#46233F', '#46233F'])
})

test('a badge on a card shows a trophy if its icon is unknown', () => {
  const trophy = badgeSvg({ ...badge, icon: 'trophy' }, 100)
  // 'toString' exists on every plain object through its prototype, so a lookup that doesn't check
  // for own properties would find a function instead of falling back.
  expect([badgeSvg({ ...badge, icon: 'toString' }, 100), badgeSvg(badge, 100) === trophy]).toEqual([trophy, false])
})
