/*
 * Checks small helpers for social features, from joined names and avatar colours to error texts
 * and the choice at the end of a buddy read. The English texts are loaded as raw JSON, so that the
 * list of error codes can be compared with them.
 */
import { expect, test } from 'vitest'
import type { GroupRead } from '@contract/records'
import english from '@/locales/en/social.json?raw'
import { avatarColors } from './avatarColors'
import { relativeLuminance } from './colours'
import { needsStopChoice } from './groupReads'
import { joinNames } from './joinNames'
import { inviteBadgeText, socialErrorCodes, socialErrorKey } from './socialTexts'

// Spanish uses `e` instead of `y` before an i sound, so `Inés` is tested in both positions.
test.each([
  ['en', ['Ana', 'Bo', 'Inés'], 'Ana, Bo and Inés'],
  ['de', ['Ana', 'Bo'], 'Ana und Bo'],
  ['es', ['Ana', 'Bo', 'Inés'], 'Ana, Bo e Inés'],
  ['es', ['Inés', 'Ana'], 'Inés y Ana'],
  ['pl', ['Ana'], 'Ana'],
  ['fr', [], ''],
] as const)('names in %s: %j', (locale, names, text) => {
  expect(joinNames(names, locale)).toBe(text)
})

test('a name keeps its colours, from the theme or for a canvas', () => {
  expect(avatarColors('')).toEqual({ bg: 'var(--c3)', ink: '#2A1228' })
  // A canvas can't resolve `var()`, so it needs a plain colour value.
  expect(avatarColors('bookworm_2025', true)).toEqual({ bg: '#B88AA8', ink: '#2A1228' })
  expect(avatarColors('📚reader')).toEqual({ bg: 'var(--c2)', ink: 'var(--on)' })
  expect(avatarColors('mara')).toEqual(avatarColors('mara', true))
})

test('an initial can be read on every colour', () => {
  const contrasts = [...'abcdef'].map(name => {
    const { bg, ink } = avatarColors(name, true)
    // The contrast ratio divides the lighter value by the darker one, so sorting makes it work for
    // dark and light ink alike.
    const [dark = 0, light = 0] = [bg, ink].map(relativeLuminance).sort((a, b) => a - b)
    return (light + 0.05) / (dark + 0.05)
  })
  expect(Math.min(...contrasts)).toBeGreaterThan(4.5)
})

test('every social error has its own words, any other the common ones', () => {
  const { social } = JSON.parse(english) as { social: { errors: object } }
  // Fails for a code without a text as well as for a text without a code.
  expect([...socialErrorCodes].sort()).toEqual(Object.keys(social.errors).sort())
  expect([{ code: 'poll_closed' }, { code: 'offline' }, new Error('odd'), null].map(socialErrorKey))
    .toEqual(['social.errors.poll_closed', 'errors.offline', 'errors.unknown', 'errors.unknown'])
})

test('the badge has room for one digit', () => {
  expect([0, 9, 10].map(inviteBadgeText)).toEqual(['', '9', '9+'])
})

test('only the last one in a buddy read has to choose', () => {
  const me = { me: true }
  // By default, this is a read that needs the choice. Each call in the list below changes one
  // condition, so each is shown to rule out the choice by itself.
  const read = (card: object, members: object[] = []) => ({
    myStatus: 'joined', members, card: { kind: 'buddy', finished: false, stopped: [{}], readers: [me], ...card },
  }) as unknown as GroupRead

  expect(needsStopChoice(read({}))).toBe(true)
  expect([
    read({ stopped: [] }), read({ kind: 'club' }), read({ finished: true }), read({ readers: [me, { me: false }] }),
    read({}, [{ status: 'invited' }]),
  ].some(needsStopChoice)).toBe(false)
})
