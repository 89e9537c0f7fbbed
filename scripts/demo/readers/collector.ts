import type { DemoReader } from '../reader'

/** The reader `collector`. In addition to these books, `collection.ts` adds thousands of others. */
export const augusta: DemoReader = {
  username: 'collector', name: 'Augusta Prins', about: 'with 5,000 books',
  bio: 'Forty years behind the counter of a second-hand bookshop. I kept the good ones.',
  portrait: true, joinedDaysAgo: 200, minMinutes: 24, breaks: [[150, 143]], goals: [100],
  settings: { favouriteGenres: ['classics', 'crime', 'historical'], shelvesVisibility: 'everyone', shelfDisplay: 'spines' },
  tracks: [{
    pagesPerDay: 34, hour: 15, current: { title: 'Le Comte de Monte-Cristo', lastPage: 655 },
    finished: `
      The Moonstone 5
      Effi Briest 4.5
      Tod in Strandkorb 14 4
      Stoner 5
      Three Men in a Boat 5
      The Age of Innocence 4.5
      Great Expectations 4.5
      Candide 5
      La Regenta 4
      Eline Vere 4.5
      The Body in the Library 3.5
      A Corpse at the Crossword Club 4
      Du côté de chez Swann 4.5`,
  }],
  tbr: ['The Wednesday Cake Rebellion', 'Salt, Antler, Crown'],
  imported: `
    The Enchanted April 4.5
    Livro do Desassossego 4
    Na srebrnym globie 3.5
    De avond is ongemak 3.5`,
  reviews: {
    'Great Expectations': {
      text: 'Customers always asked for the ending. There are two. I sold them the book and kept my mouth shut.',
      pace: 'medium', drivenBy: 'both', moods: ['reflective', 'sad'], visibility: 'everyone',
    },
    'The Enchanted April': {
      text: 'Every March I put it in the window, and every April somebody came back and said that they had booked.',
      pace: 'slow', drivenBy: 'characters', moods: ['relaxing', 'hopeful', 'funny'], visibility: 'everyone',
    },
    'Tod in Strandkorb 14': {
      text: 'The herring is described with more love than the corpse. Quite right.', pace: 'medium', drivenBy: 'story',
      moods: ['mysterious', 'funny'], visibility: 'everyone',
    },
    'Livro do Desassossego': {
      text: 'Not to be read, only to be opened. Mine has been open since 1991.', pace: 'slow', drivenBy: 'characters',
      moods: ['reflective', 'sad'], visibility: 'everyone',
    },
    'Na srebrnym globie': {
      text: 'Older than the rocket and sadder than most of what came after it.', pace: 'slow', drivenBy: 'story',
      moods: ['dark', 'adventurous'], visibility: 'everyone',
    },
    'De avond is ongemak': {
      text: 'I read it in one winter coat. It does not let you take it off.', pace: 'slow', drivenBy: 'characters',
      moods: ['sad', 'dark'], visibility: 'everyone', warnings: [{ topic: 'death_grief', strength: 'heavy' }],
    },
    'The Moonstone': { text: 'I have sold this book perhaps three hundred times and never once lied about it.', pace: 'medium', moods: ['mysterious'], visibility: 'everyone' },
    Stoner: { text: 'Nobody bought it for years. I put it next to the till and told them it was about everything.', pace: 'slow', moods: ['sad', 'reflective'], visibility: 'everyone' },
  },
}
