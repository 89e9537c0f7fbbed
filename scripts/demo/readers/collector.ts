import type { DemoReader } from '../reader'

/** `collector`: beside these books stands a whole shop, see `collection.ts`. */
export const augusta: DemoReader = {
  username: 'collector',
  name: 'Augusta Prins',
  about: 'with 5,000 books',
  bio: 'Forty years behind the counter of a second-hand bookshop. I kept the good ones.',
  portrait: true,
  joined: 200,
  minutes: 24,
  breaks: [[150, 143]],
  goals: [100],
  settings: { favouriteGenres: ['classics', 'crime', 'historical'], shelvesVisibility: 'everyone', shelfDisplay: 'spines' },
  tracks: [{
    pace: 34,
    hour: 15,
    now: { title: 'Le Comte de Monte-Cristo', page: 655 },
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
  pile: ['The Wednesday Cake Rebellion', 'Salt, Antler, Crown'],
  reviews: {
    'The Moonstone': { text: 'I have sold this book perhaps three hundred times and never once lied about it.', pace: 'medium', moods: ['mysterious'], visibility: 'everyone' },
    Stoner: { text: 'Nobody bought it for years. I put it next to the till and told them it was about everything.', pace: 'slow', moods: ['sad', 'reflective'], visibility: 'everyone' },
  },
}
