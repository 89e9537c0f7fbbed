// What counts in figures, the same in statistics, goals, challenges, badges and profiles.

export { during, duringYear, finished } from './filter'
export type { FigureFilter, FigureScope } from './filter'
export { brief, briefs, countFinished, finishedBooks, pileOf } from './finished'
export type { FinishedBook } from './finished'
export { booksAhead, forecast, joinedOn, paceDays } from './pace'
export type { BookGoal } from './pace'
export { minutesByDay, minutesRead, toHours } from './minutes'
export { countBy, genreOrder, genreShares, shares } from './shares'
export { fastest, perMonth, sumOfPages, thickest, thinnest, topAuthor, topMonths } from './standouts'
