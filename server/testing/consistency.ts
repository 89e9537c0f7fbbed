import { isDeepStrictEqual } from 'node:util'
import { addDays, daysInMonth, pad } from '@contract/days'
import type {
  AchievementList, AllTimeStats, Challenge, ChallengeOverview, CurrentUser, CustomShelf, Day, GoalPlan, HomeBooks,
  HomeData, MonthStats, PersonProfile, RecapDay, SeasonChallenge, ShelfPrivacy, ShelfTabBooks, StampDay, StampMonth,
  StatsComparison, StreakStatus, Top5List, UserBook, YearReview, YearStats,
} from '@contract/records'
import type { TestReader } from './people'

/** Figures that several responses contain, with the value in each response. */
export type ReportedFigures = Record<string, unknown[]>

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)
const hours = (minutes: number) => Math.round(minutes / 60)

/** Finds figures that differ between the responses for a day. `friend` requests what the reader shares with friends. */
export async function findInconsistencies(
  reader: TestReader, friend: TestReader, today: Day,
): Promise<ReportedFigures> {
  const [cachedReader, cachedFriend] = [withCachedResponses(reader), withCachedResponses(friend)]
  return onlyInconsistent({
    ...await dayFigures(cachedReader, cachedFriend, today),
    ...await yearFigures(cachedReader, cachedFriend, today),
    ...await bookFigures(cachedReader),
    ...await boardFigures(cachedReader, cachedFriend, today),
  })
}

type CachedReader = Pick<TestReader, 'id' | 'username' | 'get'>

/** Sends each request only once, since many figures come from the same response. */
function withCachedResponses({ id, username, get }: TestReader): CachedReader {
  const responses = new Map<string, Promise<unknown>>()
  return {
    id,
    username,
    get: <T>(path: string) => {
      const response = responses.get(path) ?? get(path)
      responses.set(path, response)
      return response as Promise<T>
    },
  }
}

export function onlyInconsistent(figures: ReportedFigures): ReportedFigures {
  return Object.fromEntries(Object.entries(figures).filter(([, [first, ...others]]) =>
    others.some(other => !isDeepStrictEqual(other, first))))
}

async function dayFigures(reader: CachedReader, friend: CachedReader, today: Day): Promise<ReportedFigures> {
  const { get } = reader
  const month = today.slice(0, 7)
  const [first, last] = [`${month}-01`, `${month}-${daysInMonth(month)}`]
  const home = await get<HomeData>(`/home?date=${today}`)
  const stampMonth = await get<StampMonth>(`/stamps?month=${month}&today=${today}`)
  const stats = await get<MonthStats>(`/stats/month?month=${month}&today=${today}`)
  const streak = await get<StreakStatus>(`/streak?today=${today}`)
  const monthRecap = await get<RecapDay>(`/recap?date=${last}&from=${first}&today=${today}`)
  const { settings } = await get<CurrentUser>('/me')
  const plan = await get<GoalPlan>(`/goals/plan?today=${today}`)
  const overview = await get<ChallengeOverview>(`/challenges?today=${today}`)
  const profile = await friend.get<PersonProfile>(`/social/users/${reader.username}?today=${today}`)
  const minutes = sum(stampMonth.days.map(day => day.minutes))

  const figures: ReportedFigures = {
    'minutes of the month': [minutes, monthRecap.minutes, sum(stats.weeks.map(week => week.minutes))],
    'hours of the month': [hours(minutes), stats.totals.hours, stampMonth.hoursInMonth],
    'stamps of the month': [stampMonth.days.filter(day => day.state === 'stamp').length, stampMonth.stampsInMonth, streak.stampsInMonth],
    'streak in days': [home.today.currentStreak, stampMonth.currentStreak, monthRecap.currentStreak, profile.streak],
    'streak of its kind': [streak.current, stats.streak, overview.currentStreak],
    'kind of streak': [streak.kind, stats.streakKind, overview.streakKind],
    'daily goal': [home.today.goalMinutes, plan.dailyMinutes, settings.dailyGoalMinutes],
    'stamped today': [home.today.stamped, home.week.find(({ date }) => date === today)?.state === 'stamp'],
    ...(streak.kind === 'daily' && { 'longest streak': [streak.longest, stampMonth.longestStreak] }),
  }
  for (const day of home.week.filter(({ date }) => date >= addDays(today, -2))) {
    const { date } = day
    const { minutes, state, kind, goalMet } = await get<RecapDay>(`/recap?date=${date}&today=${today}`)
    const stamp = await get<StampDay>(`/stamps/${date}`)
    figures[date] = [day, { date, minutes, state, kind }, ...stampMonth.days.filter(day => day.date === date)]
    figures[`stamp of ${date}`] = [[minutes, kind, goalMet], [stamp.minutes, stamp.kind, stamp.goalMet]]
  }
  return figures
}

async function yearFigures(reader: CachedReader, friend: CachedReader, today: Day): Promise<ReportedFigures> {
  const { get } = reader
  const year = Number(today.slice(0, 4))
  const all = await get<AllTimeStats>('/stats/all')
  const profile = await friend.get<PersonProfile>(`/social/users/${reader.username}?today=${today}`)
  const home = await get<HomeData>(`/home?date=${today}`)
  const figures: ReportedFigures = { 'books this year': [home.booksReadThisYear, profile.booksThisYear] }
  for (const checkedYear of [year - 1, year]) {
    const [from, to] = [`${checkedYear}-01-01`, `${checkedYear}-12-31`]
    const stats = await get<YearStats>(`/stats/year?year=${checkedYear}&today=${today}`)
    const review = await get<YearReview>(`/stats/year-review?year=${checkedYear}&today=${today}`)
    const period = await get<AllTimeStats>(`/stats/all?from=${from}&to=${to}`)
    const top5 = await get<Top5List>(`/top5/${checkedYear}`)
    const nextPlan = await get<GoalPlan>(`/goals/plan?year=${checkedYear + 1}&today=${today}`)
    const { a: ownYear } = await get<StatsComparison>(`/stats/compare?a=year:${checkedYear}&b=period:${from}..${to}&today=${today}`)
    const { b: friendYear } = await friend.get<StatsComparison>(`/stats/compare?a=year:${checkedYear}&b=friend:${reader.username}&today=${today}`)
    const recap = await get<RecapDay>(`/recap?date=${to}&from=${from}&today=${today}`)
    const months = await Promise.all(stats.perMonth.map(async (books, index) => books
      ? (await get<MonthStats>(`/stats/month?month=${checkedYear}-${pad(index + 1)}&today=${today}`)).totals
      : { books, pages: 0 }))
    Object.assign(figures, {
      [`books of ${checkedYear}`]: [
        stats.totals.books, sum(stats.perMonth), review.totals.books, period.totals.books, top5.candidates.length,
        nextPlan.prevBooks, ownYear.totals.books, friendYear.totals.books,
        all.perYear.find(({ year }) => year === checkedYear)?.books ?? 0,
        recap.books.filter(book => book.finished).length, ...(checkedYear === year ? [home.booksReadThisYear] : []),
      ],
      [`months of ${checkedYear}`]: [stats.perMonth, review.perMonth, ownYear.perMonth, friendYear.perMonth, months.map(({ books }) => books)],
      [`pages of ${checkedYear}`]: [
        stats.totals.pages, review.totals.pages, period.totals.pages, ownYear.totals.pages, friendYear.totals.pages,
        sum(months.map(({ pages }) => pages)),
      ],
      [`hours of ${checkedYear}`]: [
        stats.totals.hours, hours(recap.minutes), period.totals.hours, ownYear.totals.hours, friendYear.totals.hours,
        review.totals.hours, nextPlan.prevHours,
      ],
      [`genres of ${checkedYear}`]: [stats.genres, review.genres],
      [`top 5 of ${checkedYear}`]: [top5.books, review.top5],
      [`thickest of ${checkedYear}`]: [period.thickest, review.thickest],
      [`rating of ${checkedYear}`]: [period.totals.avgRating, ownYear.totals.avgRating, friendYear.totals.avgRating],
    })
  }
  return figures
}

async function bookFigures({ get }: CachedReader): Promise<ReportedFigures> {
  const library = await get<UserBook[]>('/library')
  const privacy = await get<ShelfPrivacy>('/privacy/shelves')
  const shelves = await get<CustomShelf[]>('/shelves')
  const home = await get<HomeBooks>('/home/books')
  const bookCount = await get<{ books: number }>('/stats/count')
  const stats = await get<AllTimeStats>('/stats/all')
  const fullRecap = await get<RecapDay>('/recap?date=2199-12-31&from=1900-01-01&today=2199-12-31')
  const figures: ReportedFigures = {
    'minutes of books': [
      library.map(book => book.minutesTotal).filter(minutes => minutes > 0).sort(),
      fullRecap.books.map(book => book.minutes).filter(minutes => minutes > 0).sort(),
    ],
    'finished books': [library.filter(({ status }) => status === 'read').length, bookCount.books, stats.totals.books],
    'book at hand': [home.automatic === null, !library.some(({ status }) => status === 'reading')],
    'private books': [new Set(library.filter(book => book.private).map(({ book }) => book.id)).size, privacy.privateBooks.count],
  }
  for (const { key, id, count } of [...privacy.builtin, ...privacy.custom]) {
    const tab = id ?? key
    const { items, counts } = await get<ShelfTabBooks>(`/shelf/books?tab=${tab}`)
    figures[`books on ${tab}`] = [items.length, counts[tab], count, ...shelves.filter(shelf => shelf.id === id).map(shelf => shelf.count)]
    for (const book of items) {
      figures[`book ${book.id}`] = [{ ...book, position: null }, library.find(({ id }) => id === book.id)]
    }
  }
  return figures
}

async function boardFigures(reader: CachedReader, friend: CachedReader, today: Day): Promise<ReportedFigures> {
  const { get } = reader
  const overview = await get<ChallengeOverview>(`/challenges?today=${today}`)
  const season = await get<SeasonChallenge>(`/challenges/season?today=${today}`)
  const badges = await get<AchievementList>(`/achievements?today=${today}`)
  const home = await get<HomeData>(`/home?date=${today}`)
  const all = await get<AllTimeStats>('/stats/all')
  const inSeason = await get<AllTimeStats>(`/stats/all?from=${season.start}&to=${season.end}`)
  const { friends } = await friend.get<SeasonChallenge>(`/challenges/season?today=${today}`)
  const earned = badges.items.flatMap(({ levels }) => levels.filter(({ earnedAt }) => earnedAt)).map(({ key }) => key)
  const badge = (key: string) => badges.items.find(item => item.key === key)
  const task = (key: string) => season.tasks.find(task => task.key === key)
  const { season: key, done, total, daysLeft } = season
  const seasonBadge = badge(`season_${key}_${season.year}`)

  const figures: ReportedFigures = {
    season: [overview.season, { season: key, done, total, daysLeft }],
    'season tasks': [done, seasonBadge?.progress, friends.find(({ user }) => user.id === reader.id)?.done ?? 0],
    'season badge': [season.badgeEarned, seasonBadge?.earned],
    'books of the season': [season.books.length, task('books')?.progress, inSeason.totals.books],
    'hours of the season': [hours(task('minutes')?.progress ?? 0), inSeason.totals.hours],
    badges: [badges.earned, overview.badgesEarned],
    'levels of badges': [badges.levels, sum(badges.items.map(({ level }) => level))],
    'news of badges that are not earned': [home.badges.new.filter(({ key }) => !earned.includes(key)), []],
    'levels reached but not earned': [
      badges.items.filter(({ level, levels, progress, target }) => level < levels.length && progress >= target), [],
    ],
    'finished books, as badges count them': [badge('books')?.fact, all.totals.books],
    'hours, as badges count them': [badge('hours')?.progress, all.totals.hours],
    'pages, as badges count them': [badge('pages')?.fact, all.totals.pages],
  }
  for (const summary of [...overview.active, ...overview.completed]) {
    const { count, slots, books, ...challenge } = await get<Challenge>(`/challenges/${summary.id}?today=${today}`)
    figures[`${summary.kind} ${summary.id}`] = [{ ...summary, config: challenge.config }, challenge]
    if (!count) {
      figures[`places of ${summary.id}`] = [summary.done, slots.filter(({ book }) => book).length]
      continue
    }
    const plan = await get<GoalPlan>(`/goals/plan?year=${summary.year}&today=${today}`)
    const stats = await get<YearStats>(`/stats/year?year=${summary.year}&today=${today}`)
    Object.assign(figures, {
      [`goal of ${summary.year}`]: [count.target, plan.booksPerYear, summary.total || null],
      [`read for the goal of ${summary.year}`]: [count.read, summary.done, stats.totals.books, books.length],
      [`forecast for ${summary.year}`]: [count.forecast, count.onTrack ? Math.max(count.target ?? 0, plan.forecast) : plan.forecast],
      [`pace of ${summary.year}`]: [count.onTrack, summary.onTrack],
    })
  }
  return figures
}
