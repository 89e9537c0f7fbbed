/*
 * Supplies the Polish wording of the mails and of the page that switches them off. Polish needs up
 * to three forms for a number, which is why `pluralize` asks for a category and doesn't just
 * compare the number with 1.
 */
import type { Texts } from './index'

/**
 * The order is one, few, many. 1 takes the first form, 3 and 22 the second (“Masz 22 nowe
 * odznaki”), and 0, 5 and 12 the last (“Masz 12 nowych odznak”). With only two forms, 5 would get
 * the one meant for 3. For days both forms happen to be the same. A single text, as in
 * `authorReleases`, suits all numbers because it names none.
 */
export const pl: Texts = {
  greeting: 'Cześć, {name}!',
  passwordReset: {
    subject: 'Wybierz nowe hasło do Ruvo',
    text: 'Tutaj możesz wybrać nowe hasło. Link działa jeden raz, przez godzinę.',
    unasked: 'To nie twoja prośba? W takim razie nic się nie zmieniło i możesz usunąć tę wiadomość.',
  },
  switchOff: 'Nie chcesz takich wiadomości? Możesz je wyłączyć tutaj:',
  offPage: {
    title: 'Wyłączyć te wiadomości?',
    button: 'Wyłącz',
    done: 'Gotowe. Takie wiadomości już nie przyjdą.',
  },
  reminderEnabled: {
    subject: ['Czas na kilka stron'],
    text: ['Dzisiejszy stempel wciąż na ciebie czeka. Poczytasz chwilę?'],
  },
  streakRisk: {
    subject: ['Twoja passa jest zagrożona'],
    text: ['Twoja passa dopiero się zaczęła.', 'Czytasz już {n} dni z rzędu.', 'Czytasz już {n} dni z rzędu.'],
    weeks: [
      'Twoja passa dopiero się zaczęła.',
      'Czytasz już {n} tygodnie z rzędu.',
      'Czytasz już {n} tygodni z rzędu.',
    ],
    minutesLeft: [
      'Poczytaj przed północą jeszcze minutę, żeby podtrzymać passę.',
      'Poczytaj przed północą jeszcze {n} minuty, żeby podtrzymać passę.',
      'Poczytaj przed północą jeszcze {n} minut, żeby podtrzymać passę.',
    ],
  },
  friendRequests: {
    subject: [
      'Masz zaproszenie do znajomych',
      'Masz {n} zaproszenia do znajomych',
      'Masz {n} zaproszeń do znajomych',
    ],
    text: [
      'Ktoś chce dołączyć do twoich znajomych:',
      '{n} osoby chcą dołączyć do twoich znajomych:',
      '{n} osób chce dołączyć do twoich znajomych:',
    ],
  },
  buddyClub: {
    subject: ['Co nowego we wspólnym czytaniu i klubach'],
    text: ['Oto, co cię ominęło:'],
    readInvitation: '{name} zaprasza cię do wspólnego czytania: {title}',
    clubInvitation: '{name} zaprasza cię do klubu: {club}',
    nextBook: '{club}: następna książka to {title}',
    messages: ['{title}: {n} nowa wiadomość', '{title}: {n} nowe wiadomości', '{title}: {n} nowych wiadomości'],
  },
  achievements: {
    subject: ['Masz nową odznakę', 'Masz {n} nowe odznaki', 'Masz {n} nowych odznak'],
    text: ['Zobacz, co udało ci się osiągnąć:'],
  },
  authorReleases: {
    subject: ['Nowości obserwowanych autorów'],
    text: ['Właśnie się ukazały:'],
  },
}
