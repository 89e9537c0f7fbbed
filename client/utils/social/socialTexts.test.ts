/*
 * Ties the list of special error codes to the English texts, and checks the fallbacks of error
 * keys and the limit of the invitation badge.
 */
import { expect, test } from 'vitest'
import english from '@/locales/en/social.json?raw'
import { inviteBadgeText, socialErrorCodes, socialErrorKey } from './socialTexts'

test('uses special messages for errors with friends and shared reads, and general messages for other errors', () => {
  const { social } = JSON.parse(english) as { social: { errors: object } }
  // Sorting ignores order, but a code without a text, or a text without a code, fails.
  expect([...socialErrorCodes].sort()).toEqual(Object.keys(social.errors).sort())
  expect([{ code: 'poll_closed' }, { code: 'offline' }, new Error('odd'), null].map(socialErrorKey))
    .toEqual(['social.errors.poll_closed', 'errors.offline', 'errors.unknown', 'errors.unknown'])
})

test('shows more than nine invitations as "9+"', () => {
  expect([0, 9, 10].map(inviteBadgeText)).toEqual(['', '9', '9+'])
})
