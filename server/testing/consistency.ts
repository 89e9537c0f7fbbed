import { isDeepStrictEqual } from 'node:util'
import { addDays, daysInMonth, pad } from '@contract/days'
import type {
  AchievementList, AllTimeStats, Challenge, ChallengeOverview, CurrentUser, CustomShelf, Day, GoalPlan, HomeBooks,
  HomeData, MonthStats, PersonProfile, RecapDay, SeasonChallenge, ShelfPrivacy, ShelfTabBooks, StampDay, StampMonth,
  StatsComparison, StreakStatus, Top5List, UserBook, YearReview, YearStats,
} from '@contract/records'
import type { TestReader } from './people'

/** Every figure that more than one answer tells, with what each of them says. */
export type ReportedFigures = Record<string, unknown[]>

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)
const hours = (minutes: number) => Math.round(minutes / 60)

/** The figures on which the reader's answers for one day are apart; `friend` sees all that the reader does not hide. */
export async function findInconsistencies(
  reader: TestReader, friend: TestReader, today: Day,
): Promise<ReportedFigures> {
  const [own, others] = [askingOnce(reader), askingOnce(friend)]
  return onlyInconsistent({
    ...await ofDays(own, others, today),
    ...await ofYears(own, others, today),
    ...await ofBooks(own),
    ...await ofBoards(own, others, today),
  })
}

type Asking = Pick<TestReader, 'id' | 'username' | 'get'>

/** Many figures come from the same answer. */
function askingOnce({ id, username, get }: TestReader): Asking {
  const answers = new Map<string, Promise<unknown>>()
  return {
    id,
    username,
    get: <T>(path: string) => {
      const answer = answers.get(path) ?? get(path)
      answers.set(path, answer)
      return answer as Promise<T>
    },
  }
}

export function onlyInconsistent(told: ReportedFigures): ReportedFigures {
  return Object.fromEntries(Object.entries(told).filter(([, [first, ...others]]) =>
    others.some(other => !isDeepStrictEqual(other, first))))
}

async function ofDays(reader: Asking, friend: Asking, today: Day): Promise<ReportedFigures> {
  const { get } = reader
  const month = today.slice(0, 7)
  const [first, last] = [`${month}-01`, `${month}-${daysInMonth(month)}`]
  const home = await get<HomeData>(`/home?date=${today}`)
  const card = await get<StampMonth>(`/stamps?month=${month}&today=${today}`)
  const stats = await get<MonthStats>(`/stats/month?month=${month}&today=${today}`)
  const streak = await get<StreakStatus>(`/streak?today=${today}`)
  const whole = await get<RecapDay>(`/recap?date=${last}&from=${first}&today=${today}`)
  const { settings } = await get<CurrentUser>('/me')
  const plan = await get<GoalPlan>(`/goals/plan?today=${today}`)
  const overview = await get<ChallengeOverview>(`/challenges?today=${today}`)
  const profile = await friend.get<PersonProfile>(`/social/users/${reader.username}?today=${today}`)
  const minutes = sum(card.days.map(day => day.minutes))

  const told: ReportedFigures = {
    'minutes of the month': [minutes, whole.minutes, sum(stats.weeks.map(week => week.minutes))],
    'hours of the month': [hours(minutes), stats.totals.hours, card.hoursInMonth],
    'stamps of the month': [card.days.filter(day => day.state === 'stamp').length, card.stampsInMonth, streak.stampsInMonth],
    'streak in days': [home.today.currentStreak, card.currentStreak, whole.currentStreak, profile.streak],
    'streak of its kind': [streak.current, stats.streak, overview.currentStreak],
    'kind of streak': [streak.kind, stats.streakKind, overview.streakKind],
    'daily goal': [home.today.goalMinutes, plan.dailyMinutes, settings.dailyGoalMinutes],
    'stamped today': [home.today.stamped, home.week.find(({ date }) => date === today)?.state === 'stamp'],
    ...(streak.kind === 'daily' && { 'longest streak': [streak.longest, card.longestStreak] }),
  }
  for (const day of home.week.filter(({ date }) => date >= addDays(today, -2))) {
    const { date } = day
    const { minutes, state, kind, goalMet } = await get<RecapDay>(`/recap?date=${date}&today=${today}`)
    const stamp = await get<StampDay>(`/stamps/${date}`)
    told[date] = [day, { date, minutes, state, kind }, ...card.days.filter(day => day.date === date)]
    told[`stamp of ${date}`] = [[minutes, kind, goalMet], [stamp.minutes, stamp.kind, stamp.goalMet]]
  }
  return told
}

async function ofYears(reader: Asking, friend: Asking, today: Day): Promise<ReportedFigures> {
  const { get } = reader
  const year = Number(today.slice(0, 4))
  const all = await get<AllTimeStats>('/stats/all')
  const profile = await friend.get<PersonProfile>(`/social/users/${reader.username}?today=${today}`)
  const home = await get<HomeData>(`/home?date=${today}`)
  const told: ReportedFigures = { 'books this year': [home.booksReadThisYear, profile.booksThisYear] }
  for (const of of [year - 1, year]) {
    const [from, to] = [`${of}-01-01`, `${of}-12-31`]
    const stats = await get<YearStats>(`/stats/year?year=${of}&today=${today}`)
    const review = await get<YearReview>(`/stats/year-review?year=${of}&today=${today}`)
    const period = await get<AllTimeStats>(`/stats/all?from=${from}&to=${to}`)
    const top5 = await get<Top5List>(`/top5/${of}`)
    const next = await get<GoalPlan>(`/goals/plan?year=${of + 1}&today=${today}`)
    const { a } = await get<StatsComparison>(`/stats/compare?a=year:${of}&b=period:${from}..${to}&today=${today}`)
    const { b } = await friend.get<StatsComparison>(`/stats/compare?a=year:${of}&b=friend:${reader.username}&today=${today}`)
    const recap = await get<RecapDay>(`/recap?date=${to}&from=${from}&today=${today}`)
    const months = await Promise.all(stats.perMonth.map(async (books, index) => books
      ? (await get<MonthStats>(`/stats/month?month=${of}-${pad(index + 1)}&today=${today}`)).totals
      : { books, pages: 0 }))
    Object.assign(told, {
      [`books of ${of}`]: [
        stats.totals.books, sum(stats.perMonth), review.totals.books, period.totals.books, top5.candidates.length,
        next.prevBooks, a.totals.books, b.totals.books, all.perYear.find(({ year }) => year === of)?.books ?? 0,
        recap.books.filter(book => book.finished).length, ...(of === year ? [home.booksReadThisYear] : []),
      ],
      [`months of ${of}`]: [stats.perMonth, review.perMonth, a.perMonth, b.perMonth, months.map(({ books }) => books)],
      [`pages of ${of}`]: [
        stats.totals.pages, review.totals.pages, period.totals.pages, a.totals.pages, b.totals.pages,
        sum(months.map(({ pages }) => pages)),
      ],
      [`hours of ${of}`]: [
        stats.totals.hours, hours(recap.minutes), period.totals.hours, a.totals.hours, b.totals.hours,
        review.totals.hours, next.prevHours,
      ],
      [`genres of ${of}`]: [stats.genres, review.genres],
      [`top 5 of ${of}`]: [top5.books, review.top5],
      [`thickest of ${of}`]: [period.thickest, review.thickest],
      [`rating of ${of}`]: [period.totals.avgRating, a.totals.avgRating, b.totals.avgRating],
    })
  }
  return told
}

async function ofBooks({ get }: Asking): Promise<ReportedFigures> {
  const library = await get<UserBook[]>('/library')
  const privacy = await get<ShelfPrivacy>('/privacy/shelves')
  const shelves = await get<CustomShelf[]>('/shelves')
  const home = await get<HomeBooks>('/home/books')
  const counted = await get<{ books: number }>('/stats/count')
  const stats = await get<AllTimeStats>('/stats/all')
  const everything = await get<RecapDay>('/recap?date=2199-12-31&from=1900-01-01&today=2199-12-31')
  const told: ReportedFigures = {
    'minutes of books': [
      library.map(book => book.minutesTotal).filter(minutes => minutes > 0).sort(),
      everything.books.map(book => book.minutes).filter(minutes => minutes > 0).sort(),
    ],
    'finished books': [library.filter(({ status }) => status === 'read').length, counted.books, stats.totals.books],
    'book at hand': [home.automatic === null, !library.some(({ status }) => status === 'reading')],
    'private books': [new Set(library.filter(book => book.private).map(({ book }) => book.id)).size, privacy.privateBooks.count],
  }
  for (const { key, id, count } of [...privacy.builtin, ...privacy.custom]) {
    const tab = id ?? key
    const { items, counts } = await get<ShelfTabBooks>(`/shelf/books?tab=${tab}`)
    told[`books on ${tab}`] = [items.length, counts[tab], count, ...shelves.filter(shelf => shelf.id === id).map(shelf => shelf.count)]
    for (const book of items) {
      told[`book ${book.id}`] = [{ ...book, position: null }, library.find(({ id }) => id === book.id)]
    }
  }
  return told
}

async function ofBoards(reader: Asking, friend: Asking, today: Day): Promise<ReportedFigures> {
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

  const told: ReportedFigures = {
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
    const { count, slots, books, ...own } = await get<Challenge>(`/challenges/${summary.id}?today=${today}`)
    told[`${summary.kind} ${summary.id}`] = [{ ...summary, config: own.config }, own]
    if (!count) {
      told[`places of ${summary.id}`] = [summary.done, slots.filter(({ book }) => book).length]
      continue
    }
    const plan = await get<GoalPlan>(`/goals/plan?year=${summary.year}&today=${today}`)
    const stats = await get<YearStats>(`/stats/year?year=${summary.year}&today=${today}`)
    Object.assign(told, {
      [`goal of ${summary.year}`]: [count.target, plan.booksPerYear, summary.total || null],
      [`read for the goal of ${summary.year}`]: [count.read, summary.done, stats.totals.books, books.length],
      [`forecast for ${summary.year}`]: [count.forecast, count.onTrack ? Math.max(count.target ?? 0, plan.forecast) : plan.forecast],
      [`pace of ${summary.year}`]: [count.onTrack, summary.onTrack],
    })
  }
  return told
}
