/*
 * Supplies the Dutch wording of the mails and of the page that switches them off. `textsIn`
 * returns the object itself and not a copy, so callers share it and have to build their sentences
 * through `pluralize` and `interpolate` without changing it.
 */
import type { Texts } from './index'

/**
 * Unlike in German, the sentence after the greeting starts with a capital. The lifetime of the
 * link in `passwordReset` is written out as “een uur lang”, without a placeholder, so another
 * lifetime means a new text in each language. The first form of `minutesLeft` spells out “één”,
 * and 5 minutes give “nog 5 minuten”.
 */
export const nl: Texts = {
  greeting: 'Hallo {name},',
  passwordReset: {
    subject: 'Kies een nieuw wachtwoord voor Ruvo',
    text: 'Hier kies je een nieuw wachtwoord. De link werkt één keer, een uur lang.',
    unasked: 'Heb je hier niet om gevraagd? Dan is er niets veranderd en kun je dit bericht weggooien.',
  },
  switchOff: 'Liever geen mails zoals deze? Zet ze hier uit:',
  offPage: {
    title: 'Deze mails uitzetten?',
    button: 'Uitzetten',
    done: 'Klaar. Je krijgt dit soort mails niet meer.',
  },
  reminderEnabled: {
    subject: ['Tijd voor een paar bladzijden'],
    text: ['De stempel van vandaag wacht nog op je. Lees je even?'],
  },
  streakRisk: {
    subject: ['Je streak loopt gevaar'],
    text: ['Je streak is nog maar net begonnen.', 'Je leest al {n} dagen op rij.'],
    weeks: ['Je streak is nog maar net begonnen.', 'Je leest al {n} weken op rij.'],
    minutesLeft: [
      'Lees voor middernacht nog één minuut, dan gaat je streak door.',
      'Lees voor middernacht nog {n} minuten, dan gaat je streak door.',
    ],
  },
  friendRequests: {
    subject: ['Je hebt een vriendschapsverzoek', 'Je hebt {n} vriendschapsverzoeken'],
    text: ['Iemand wil graag vrienden worden:', '{n} mensen willen graag vrienden worden:'],
  },
  buddyClub: {
    subject: ['Nieuws uit je buddy reads en clubs'],
    text: ['Dit heb je gemist:'],
    readInvitation: '{name} nodigt je uit voor een buddy read: {title}',
    clubInvitation: '{name} nodigt je uit voor een club: {club}',
    nextBook: '{club}: het volgende boek is {title}',
    messages: ['{title}: {n} nieuw bericht', '{title}: {n} nieuwe berichten'],
  },
  achievements: {
    subject: ['Je hebt een nieuwe badge', 'Je hebt {n} nieuwe badges'],
    text: ['Kijk wat je hebt bereikt:'],
  },
  authorReleases: {
    subject: ['Nieuw boek van een auteur die je volgt', 'Nieuwe boeken van auteurs die je volgt'],
    text: ['Net verschenen:'],
  },
}
