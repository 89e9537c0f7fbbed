/*
 * Provides share cards with fixed content, so that their drawing can be tried in different formats
 * and themes. A sample holds its texts and figures, and draws a canvas only when it is called with
 * a format and a theme. Badge and finished cards go through small helpers that bind the model and
 * pass the theme's id on, while the cards for shared reading are called directly and get the
 * palette looked up from that id. The texts are written out in their language, numbers and dates
 * included, so nothing here translates or formats them.
 */
import { drawReadTogetherCard } from '@/components/share/buddy/readTogetherCard'
import { drawYearTogetherCard } from '@/components/share/buddy/yearTogetherCard'
import { drawBadgeCard, type BadgeCardModel } from '@/components/share/cards/badgeCard'
import { drawFinishedCard, type FinishedCardModel } from '@/components/share/cards/drawFinishedCard'
import type { ShareFormat } from '@/components/share/engine/formats'
import { shareThemePalette, type ShareThemeId } from '@/components/share/engine/themes'
import wutheringHeights from '../../../art/covers/jpg/001-wuthering-heights.jpg'
import dracula from '../../../art/covers/jpg/005-dracula.jpg'
import persuasion from '../../../art/covers/jpg/017-persuasion.jpg'
import emma from '../../../art/covers/jpg/021-emma.jpg'

/**
 * The common signature lets a caller draw a sample without knowing which card it is or what its
 * model looks like.
 */
export type DrawSample = (format: ShareFormat, theme: ShareThemeId) => Promise<HTMLCanvasElement>

/**
 * The label is separate from the model because `drawBadgeCard` takes it as its last argument.
 */
const badgeSample = (model: BadgeCardModel, label: string): DrawSample =>
  (format, theme) => drawBadgeCard(model, format, theme, 1, label)

const finishedSample = (model: FinishedCardModel): DrawSample =>
  (format, theme) => drawFinishedCard(model, format, theme, 1)

/**
 * These people are shared by the samples below. In a sample with quotes, the `person` of a quote
 * is the same object as the one in `people`.
 */
const mara = { name: 'Mara', username: 'mara' }
const jonas = { name: 'Jonas', username: 'jonas' }
const ines = { name: 'Ines', username: 'ines' }
/**
 * The name tests a letter outside Western European alphabets, while the username stays in plain
 * ASCII.
 */
const lukasz = { name: 'Łukasz', username: 'lukasz' }

/**
 * A level counts as reached as soon as it has a date, so `level('Season', '90', null)` gives
 * `reached: false`. Nothing derives `newest`: mark the last reached level by hand, and keep it in
 * step with the badge's `level` and the kicker. In the first sample, level 2 of 4 goes with two
 * dated levels, of which the second is the newest.
 */
const level = (name: string, short: string, date: string | null, newest = false) =>
  ({ name, short, date, reached: date !== null, newest })

/** Cases with short and long texts, with and without covers, in languages with long words. */
export const samples: Record<string, DrawSample> = {
  badge: badgeSample({
    badge: { icon: 'flame', levels: 4, level: 2 },
    kicker: 'Reading streak · level 2 of 4',
    title: '30 days in a row',
    fact: 'A month of evenings with a book.',
    all: true,
    ladder: [
      level('Week', '7', '3 Mar'), level('Month', '30', '26 Mar', true), level('Season', '90', null), level('Year', '365', null),
    ],
    date: '26 March 2026',
    earned: 'earned',
  }, 'Badge'),
  badgeGerman: badgeSample({
    badge: { icon: 'book', levels: 5, level: 4 },
    kicker: 'Gelesene Bücher · Stufe 4 von 5',
    title: '100 Bücher in diesem Jahr gelesen',
    fact: 'Das sind 31.204 Seiten, und das längste Buch darunter hatte allein 1.276 davon.',
    all: true,
    ladder: [
      level('Bücherfreund', '10', '3. Jan.'), level('Bücherwurm', '25', '2. Feb.'), level('Stubenhocker', '50', '1. Juni'),
      level('Bibliothekar', '100', '24. Dez.', true), level('Legende', '250', null),
    ],
    date: '24. Dezember 2026',
    earned: 'erhalten',
  }, 'Abzeichen'),
  badgeSeason: badgeSample({
    badge: { icon: 'trophy', levels: 1, level: 1, season: 'winter' },
    kicker: 'Season challenge',
    title: 'Winter 2026',
    fact: '12 of 12 tasks done',
    all: false,
    ladder: [],
    date: null,
    earned: '',
  }, 'Badge'),
  finished: finishedSample({
    book: { title: 'Wuthering Heights', author: 'Emily Brontë', coverUrl: wutheringHeights },
    label: 'Finished',
    rating: 4.5,
    quote: 'Nobody in it is kind and I could not stop reading.',
    figures: [{ value: '342', label: 'pages' }, { value: '9', label: 'days' }, { value: '7:40', label: 'hours' }],
  }),
  finishedGerman: finishedSample({
    book: {
      title: 'Der Hundertjährige, der aus dem Fenster stieg und verschwand, in 80 Tagen um die Welt',
      author: 'Maria von Ebner-Eschenbach, Annette von Droste-Hülshoff',
      coverUrl: null,
    },
    label: 'Ausgelesen',
    rating: 3,
    quote: 'Ein Buch wie ein langer Winterabend, an dem jemand erzählt und niemand nach Hause gehen möchte, weil es…',
    figures: [{ value: '1.276', label: 'Seiten' }, { value: '31', label: 'Tage' }],
  }),
  finishedPolish: finishedSample({
    book: { title: 'Żółć świętej gęśli', author: 'Stanisław Ignacy Żeromski', coverUrl: null },
    label: 'Przeczytane',
    rating: null,
    quote: null,
    figures: [],
  }),
  // The pieces of `line` carry their own spaces and punctuation, since bold and normal text
  // alternate: "In ", "14" and " days, " read as "In 14 days, ". Without those spaces the words
  // would run together.
  readTogether: (format, theme) => drawReadTogetherCard({
    theme: shareThemePalette(theme),
    format,
    label: 'Read together',
    kicker: 'Mara and Jonas read',
    title: 'Dracula',
    line: [
      { text: 'In ' }, { text: '14', bold: true }, { text: ' days, ' }, { text: '27', bold: true },
      { text: ' chapters and ' }, { text: '112', bold: true }, { text: ' messages.' },
      { text: ' Finished together on 12 March 2026.' },
    ],
    cover: { title: 'Dracula', author: 'Bram Stoker', url: dracula },
    people: [mara, jonas],
    quotes: [
      { person: mara, rating: 4.5, quote: 'I slept with the window shut.' },
      { person: jonas, rating: 3, quote: 'The letters are the best part of it, and there are many.' },
    ],
  }),
  // This covers the sparse variant with many people: four readers, no quotes and a cover without
  // an image URL, so that the card has only the book's title and author to go by.
  readTogetherPolish: (format, theme) => drawReadTogetherCard({
    theme: shareThemePalette(theme),
    format,
    label: 'Przeczytane razem',
    kicker: 'Łukasz, Mara, Jonas, Ines',
    title: 'Duma i uprzedzenie w Żyrardowie',
    line: [{ text: '14', bold: true }, { text: ' dni, ' }, { text: '27', bold: true }, { text: ' rozdziałów' }],
    cover: { title: 'Duma i uprzedzenie w Żyrardowie', author: 'Jane Austen' },
    people: [lukasz, mara, jonas, ines],
    quotes: null,
  }),
  // The count is a text of its own and isn't taken from the covers: 12 books, but five covers.
  // Middlemarch has no image, which mixes both kinds of cover in one card. The titles of the
  // favourite and the longest book repeat titles from `covers`, so change them together.
  yearTogether: (format, theme) => drawYearTogetherCard({
    theme: shareThemePalette(theme),
    format,
    label: 'Together in 2026',
    kicker: 'Mara and Ines read together',
    count: '12',
    unit: 'books',
    line: [
      { text: 'That is ' }, { text: '4,210', bold: true }, { text: ' pages, ' }, { text: '3', bold: true },
      { text: ' buddy reads, ' }, { text: '5', bold: true }, { text: ' read-alongs and ' },
      { text: '112', bold: true }, { text: ' messages.' },
    ],
    people: [mara, ines],
    covers: [
      { title: 'Emma', author: 'Jane Austen', url: emma }, { title: 'Dracula', author: 'Bram Stoker', url: dracula },
      { title: 'Wuthering Heights', author: 'Emily Brontë', url: wutheringHeights },
      { title: 'Middlemarch', author: 'George Eliot' }, { title: 'Persuasion', author: 'Jane Austen', url: persuasion },
    ],
    favourite: { label: 'Shared favourite', title: 'Persuasion', rating: 5 },
    longest: { text: 'Longest: Middlemarch, 6 weeks', title: 'Middlemarch' },
  }),
}
