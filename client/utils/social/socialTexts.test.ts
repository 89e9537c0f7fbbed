import { expect, test } from 'vitest'
import english from '@/locales/en/social.json?raw'
import { inviteBadgeText, socialErrorCodes, socialErrorKey } from './socialTexts'

test('uses special texts for social errors, and the general ones for others', () => {
  const { social } = JSON.parse(english) as { social: { errors: object } }
  expect([...socialErrorCodes].sort()).toEqual(Object.keys(social.errors).sort())
  expect([{ code: 'poll_closed' }, { code: 'offline' }, new Error('odd'), null].map(socialErrorKey))
    .toEqual(['social.errors.poll_closed', 'errors.offline', 'errors.unknown', 'errors.unknown'])
})

test('shows one digit at most on the badge', () => {
  expect([0, 9, 10].map(inviteBadgeText)).toEqual(['', '9', '9+'])
})
