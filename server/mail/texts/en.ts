/*
 * Supplies the English wording, which is also the fallback: `textsIn` returns it for a reader
 * without a locale, and `pluralize` then applies the English plural rules, so text and rules stay
 * in step.
 */
import type { Texts } from './index'

/**
 * The compiler checks that no key is missing, but not the names in curly brackets: a misspelt one
 * would stay in the mail as it is. In `messages`, `pluralize` fills in `{n}` and leaves `{title}`
 * for a later call of `interpolate`. With a count of 2, that gives “{title}: 2 new messages” in
 * between.
 */
export const en: Texts = {
  greeting: 'Hello {name},',
  passwordReset: {
    subject: 'Choose a new password for Ruvo',
    text: 'You can choose a new password here. The link works once, for one hour.',
    unasked: 'If you didn’t ask for this, nothing has changed and you can delete this message.',
  },
  switchOff: 'Don’t want emails like this one? Switch them off here:',
  offPage: {
    title: 'Switch off these emails?',
    button: 'Switch off',
    done: 'Done. You won’t get any more emails of this kind.',
  },
  reminderEnabled: {
    subject: ['Time for a few pages'],
    text: ['Today’s stamp is still waiting for you. Shall we read a little?'],
  },
  streakRisk: {
    subject: ['Your streak is at risk'],
    text: ['Your streak has only just begun.', 'You have read {n} days in a row.'],
    weeks: ['Your streak has only just begun.', 'You have read {n} weeks in a row.'],
    minutesLeft: [
      'Read one more minute before midnight to keep your streak going.',
      'Read {n} more minutes before midnight to keep your streak going.',
    ],
  },
  friendRequests: {
    subject: ['You have a friend request', 'You have {n} friend requests'],
    text: ['Somebody would like to be your friend:', '{n} people would like to be your friends:'],
  },
  buddyClub: {
    subject: ['News from your buddy reads and clubs'],
    text: ['Here is what you missed:'],
    readInvitation: '{name} invites you to a buddy read: {title}',
    clubInvitation: '{name} invites you to a club: {club}',
    nextBook: '{club}: the next book is {title}',
    messages: ['{title}: {n} new message', '{title}: {n} new messages'],
  },
  achievements: {
    subject: ['You have a new badge', 'You have {n} new badges'],
    text: ['See what you have achieved:'],
  },
  authorReleases: {
    subject: ['A new book by an author you follow', 'New books by authors you follow'],
    text: ['Just out:'],
  },
}
