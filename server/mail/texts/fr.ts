/*
 * Supplies the French wording of the mails and of the page that switches them off. The strings
 * follow French typography, with a space before a colon or question mark, also where a placeholder
 * comes first, as in `nextBook` and `messages`.
 */
import type { Texts } from './index'

/**
 * French counts 0 as singular, unlike English: `pluralize` takes the first form for 0 and 1, and
 * the last one from 2 on. A first form without `{n}`, such as “Tu as un nouveau badge”, would
 * therefore also be used for 0. `authorReleases.text` has two forms because “sorti” agrees with
 * the number of books.
 */
export const fr: Texts = {
  greeting: 'Bonjour {name},',
  passwordReset: {
    subject: 'Choisis un nouveau mot de passe pour Ruvo',
    text: 'Tu peux choisir un nouveau mot de passe ici. Le lien fonctionne une seule fois, pendant une heure.',
    unasked: 'Tu n’as rien demandé ? Alors rien n’a changé, et tu peux supprimer ce message.',
  },
  switchOff: 'Tu préfères ne plus recevoir ce genre de messages ? Désactive-les ici :',
  offPage: {
    title: 'Désactiver ces messages ?',
    button: 'Désactiver',
    done: 'C’est fait. Tu ne recevras plus ce genre de messages.',
  },
  reminderEnabled: {
    subject: ['Et si tu lisais quelques pages ?'],
    text: ['Le tampon du jour t’attend encore. Tu lis un peu ?'],
  },
  streakRisk: {
    subject: ['Ta série de lecture est en danger'],
    text: ['Ta série vient de commencer.', 'Tu as lu {n} jours d’affilée.'],
    weeks: ['Ta série vient de commencer.', 'Tu as lu {n} semaines d’affilée.'],
    minutesLeft: [
      'Lis encore une minute avant minuit pour que ta série continue.',
      'Lis encore {n} minutes avant minuit pour que ta série continue.',
    ],
  },
  friendRequests: {
    subject: ['Tu as une demande d’amitié', 'Tu as {n} demandes d’amitié'],
    text: [
      'Quelqu’un aimerait faire partie de tes amis :',
      '{n} personnes aimeraient faire partie de tes amis :',
    ],
  },
  buddyClub: {
    subject: ['Du nouveau dans tes lectures communes et tes clubs'],
    text: ['Voici ce que tu as manqué :'],
    readInvitation: '{name} t’invite à une lecture commune : {title}',
    clubInvitation: '{name} t’invite dans un club : {club}',
    nextBook: '{club} : le prochain livre est {title}',
    messages: ['{title} : {n} nouveau message', '{title} : {n} nouveaux messages'],
  },
  achievements: {
    subject: ['Tu as un nouveau badge', 'Tu as {n} nouveaux badges'],
    text: ['Regarde ce que tu as accompli :'],
  },
  authorReleases: {
    subject: ['Nouveau livre d’un auteur que tu suis', 'Nouveaux livres d’auteurs que tu suis'],
    text: ['Tout juste sorti :', 'Tout juste sortis :'],
  },
}
