import { expect, test } from 'vitest'
import english from '@/locales/en/social.json?raw'
import { inviteBadgeText, socialErrorCodes, socialErrorKey } from './socialTexts'

test('every social error has its own words, any other the common ones', () => {
  const { social } = JSON.parse(english) as { social: { errors: object } }
  expect([...socialErrorCodes].sort()).toEqual(Object.keys(social.errors).sort())
  expect([{ code: 'poll_closed' }, { code: 'offline' }, new Error('odd'), null].map(socialErrorKey))
    .toEqual(['social.errors.poll_closed', 'errors.offline', 'errors.unknown', 'errors.unknown'])
})

test('the badge has room for one digit', () => {
  expect([0, 9, 10].map(inviteBadgeText)).toEqual(['', '9', '9+'])
})
