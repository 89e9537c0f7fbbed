/*
 * Supplies the German wording of the mails and of the page that switches them off, as plain data.
 * `textsIn` returns it for the locale `de`, `pluralize` picks one entry of a list by number, and
 * `interpolate` replaces the names in curly brackets.
 */
import type { Texts } from './index'

/**
 * The first sentence of each mail starts in lower case, because German continues the sentence
 * after a greeting that ends with a comma. Sentences further down, such as `unasked` and
 * `minutesLeft`, start with a capital. Lists hold the form for 1 and then the form for other
 * numbers, 0 included: 3 badges give “Du hast 3 neue Badges”.
 */
export const de: Texts = {
  greeting: 'Hallo {name},',
  passwordReset: {
    subject: 'Neues Passwort für Ruvo wählen',
    text: 'hier kannst du ein neues Passwort wählen. Der Link funktioniert einmal, eine Stunde lang.',
    unasked: 'Du hast das nicht angefordert? Dann hat sich nichts geändert, und du kannst diese Nachricht löschen.',
  },
  switchOff: 'Lieber keine Mails wie diese? Hier kannst du sie abstellen:',
  offPage: {
    title: 'Diese Mails abstellen?',
    button: 'Abstellen',
    done: 'Erledigt. Du bekommst keine Mails dieser Art mehr.',
  },
  reminderEnabled: {
    subject: ['Zeit für ein paar Seiten'],
    text: ['der Stempel von heute wartet noch auf dich. Liest du ein wenig?'],
  },
  streakRisk: {
    subject: ['Dein Streak ist in Gefahr'],
    text: ['dein Streak hat gerade erst begonnen.', 'du liest schon {n} Tage in Folge.'],
    weeks: ['dein Streak hat gerade erst begonnen.', 'du liest schon {n} Wochen in Folge.'],
    minutesLeft: [
      'Lies vor Mitternacht noch eine Minute, dann geht dein Streak weiter.',
      'Lies vor Mitternacht noch {n} Minuten, dann geht dein Streak weiter.',
    ],
  },
  friendRequests: {
    subject: ['Du hast eine Freundschaftsanfrage', 'Du hast {n} Freundschaftsanfragen'],
    text: ['jemand möchte mit dir befreundet sein:', '{n} Leute möchten mit dir befreundet sein:'],
  },
  buddyClub: {
    subject: ['Neues aus deinen Buddy reads und Clubs'],
    text: ['das hast du verpasst:'],
    readInvitation: '{name} lädt dich zu einem Buddy read ein: {title}',
    clubInvitation: '{name} lädt dich in einen Club ein: {club}',
    nextBook: '{club}: Das nächste Buch ist {title}',
    messages: ['{title}: {n} neue Nachricht', '{title}: {n} neue Nachrichten'],
  },
  achievements: {
    subject: ['Du hast ein neues Badge', 'Du hast {n} neue Badges'],
    text: ['schau, was du geschafft hast:'],
  },
  authorReleases: {
    subject: ['Neues Buch von jemandem, dem du folgst', 'Neue Bücher von Leuten, denen du folgst'],
    text: ['gerade erschienen:'],
  },
}
