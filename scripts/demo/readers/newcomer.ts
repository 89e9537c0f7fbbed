import type { DemoReader } from '../reader'

/** The reader `newcomer`, who signed up four days ago and has finished one book. */
export const finn: DemoReader = {
  username: 'newcomer', name: 'Finn', about: 'who has just begun', bio: '',
  joinedDaysAgo: 4, minMinutes: 21,
  settings: { favouriteGenres: ['fantasy', 'scifi', 'graphic_novel'] },
  goals: [12],
  tracks: [{
    pagesPerDay: 40, hour: 20.5, current: { title: 'Legends & Lattes', lastPage: 64, dayCount: 2 },
    finished: 'Strange Case of Dr Jekyll and Mr Hyde 4',
  }],
  tbr: ['Dune', 'The Time Machine', 'A Kettle for the Dragon'],
  reviews: {
    'Strange Case of Dr Jekyll and Mr Hyde': { text: 'Short, creepy, and I did know the twist. Still good.', pace: 'fast', moods: ['dark'] },
  },
}
