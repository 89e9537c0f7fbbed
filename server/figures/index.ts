// Statistics, goals, challenges, badges and profiles all count books and hours with these functions.

export { limitToPeriod, limitToYear, finishedConditions } from './filter'
export type { FigureFilter, FigureScope } from './filter'
export { loadBookBrief, loadBookBriefs, countFinished, loadFinishedBooks, loadTbrBooks } from './finished'
export type { FinishedBook } from './finished'
export { booksAhead, forecast, signUpDay, paceDays } from './pace'
export type { BookGoal } from './pace'
export { loadMinutesByDay, countMinutesRead, toHours } from './minutes'
export { countBy, genreOrder, genreShares, sharesFromCounts } from './shares'
export { fastest, perMonth, sumOfPages, thickest, thinnest, topAuthor, topMonths } from './standouts'
