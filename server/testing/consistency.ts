/*
 * Requests the same figures from different endpoints and reports those that do not match. Each
 * group of figures returns lists of values under a readable name, and `onlyInconsistent` keeps the
 * lists whose values differ, so an empty result means that everything agreed. The requests go
 * through a cache that lasts for one call of `findInconsistencies`, which is why the groups can
 * ask for the same path again without passing responses to each other.
 */
import { isDeepStrictEqual } from 'node:util'
import { addDays, daysInMonth, pad } from '@contract/days'
import type {
  AchievementList, AllTimeStats, Challenge, ChallengeOverview, ChallengeSummary, CountPart, CurrentUser, CustomShelf,
  Day, GoalPlan, HomeBooks, HomeData, MonthStats, PersonProfile, RecapDay, SeasonChallenge, ShelfPrivacy, ShelfTabBooks,
  StampDay, StampMonth, StatsComparison, StreakStatus, Top5List, UserBook, YearReview, YearStats,
} from '@contract/records'
import type { TestReader } from './people'

/** The values that several responses contain for the same figure. They must all be equal. */
export type FiguresThatMustAgree = Record<string, unknown[]>

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)
/**
 * Rounds to the nearest hour, so 89 minutes are 1 hour and 90 are 2. Add up minutes before
 * rounding: three times 20 minutes make 1 hour, but rounded one by one they make 0.
 */
const hours = (minutes: number) => Math.round(minutes / 60)

/** Finds figures that differ between the responses for a day. `friend` requests what the reader shares with friends. */
export async function findInconsistencies(
  reader: TestReader, friend: TestReader, today: Day,
): Promise<FiguresThatMustAgree> {
  // The reader and the friend need separate caches, since the same path, such as
  // `/challenges/season`, is answered differently for each of them.
  const [cachedReader, cachedFriend] = [withCachedResponses(reader), withCachedResponses(friend)]
  // The names must differ between the groups, because a later group would replace figures of the
  // same name.
  return onlyInconsistent({
    ...await monthFigures(cachedReader, cachedFriend, today),
    ...await recentDayFigures(cachedReader, today),
    ...await yearFigures(cachedReader, cachedFriend, today),
    ...await bookFigures(cachedReader),
    ...await seasonFigures(cachedReader, cachedFriend, today),
    ...await badgeFigures(cachedReader, today),
    ...await challengeFigures(cachedReader, today),
  })
}

type CachedReader = Pick<TestReader, 'id' | 'username' | 'get'>

/** Sends each request only once, since many figures come from the same response. */
function withCachedResponses({ id, username, get }: TestReader): CachedReader {
  const responses = new Map<string, Promise<unknown>>()
  return {
    id, username,
    get: <T>(path: string) => {
      // The map holds promises instead of results, so a request that is still running is shared
      // too. The key is the exact path: the same parameters in another order would be sent again.
      const response = responses.get(path) ?? get(path)
      responses.set(path, response)
      return response as Promise<T>
    },
  }
}

export function onlyInconsistent(figures: FiguresThatMustAgree): FiguresThatMustAgree {
  // Comparing with the first value is enough, since equality with it makes all values equal. A
  // list with one value or none is never reported. A missing figure is `undefined`, which differs
  // from 0 and from null, so it shows up unless the caller gives it a default.
  const isInconsistent = ([first, ...others]: unknown[]) => others.some(other => !isDeepStrictEqual(other, first))
  return Object.fromEntries(Object.entries(figures).filter(([, values]) => isInconsistent(values)))
}

async function monthFigures(
  { get, username }: CachedReader, friend: CachedReader, today: Day,
): Promise<FiguresThatMustAgree> {
  const month = today.slice(0, 7)
  // The last day needs no padding, as every month has at least 28 days.
  const [firstDay, lastDay] = [`${month}-01`, `${month}-${daysInMonth(month)}`]
  const home = await get<HomeData>(`/home?date=${today}`)
  const stampMonth = await get<StampMonth>(`/stamps?month=${month}&today=${today}`)
  const stats = await get<MonthStats>(`/stats/month?month=${month}&today=${today}`)
  const streak = await get<StreakStatus>(`/streak?today=${today}`)
  const recap = await get<RecapDay>(`/recap?date=${lastDay}&from=${firstDay}&today=${today}`)
  const { settings } = await get<CurrentUser>('/me')
  const plan = await get<GoalPlan>(`/goals/plan?today=${today}`)
  const overview = await get<ChallengeOverview>(`/challenges?today=${today}`)
  const profile = await friend.get<PersonProfile>(`/social/users/${username}?today=${today}`)
  const minutes = sum(stampMonth.days.map(day => day.minutes))
  const stampedDays = stampMonth.days.filter(day => day.state === 'stamp')
  // The longest streak is compared only for the daily kind, because `streak.longest` counts weeks
  // for the weekly kind. For that kind the spread of `false` adds nothing.
  return {
    'minutes of the month': [minutes, recap.minutes, sum(stats.weeks.map(week => week.minutes))],
    'hours of the month': [hours(minutes), stats.totals.hours, stampMonth.hoursInMonth],
    'stamps of the month': [stampedDays.length, stampMonth.stampsInMonth, streak.stampsInMonth],
    'streak in days': [home.today.currentStreak, stampMonth.currentStreak, recap.currentStreak, profile.streak],
    'streak in days or weeks': [streak.current, stats.streak, overview.currentStreak],
    'kind of streak': [streak.kind, stats.streakKind, overview.streakKind],
    'daily goal': [home.today.goalMinutes, plan.dailyMinutes, settings.dailyGoalMinutes],
    'stamped today': [home.today.stamped, home.week.find(({ date }) => date === today)?.state === 'stamp'],
    ...(streak.kind === 'daily' && { 'longest streak': [streak.longest, stampMonth.longestStreak] }),
  }
}

async function recentDayFigures({ get }: CachedReader, today: Day): Promise<FiguresThatMustAgree> {
  const { week } = await get<HomeData>(`/home?date=${today}`)
  const stampMonth = await get<StampMonth>(`/stamps?month=${today.slice(0, 7)}&today=${today}`)
  const figures: FiguresThatMustAgree = {}
  // Takes today and the two days before it, as far as the week on the home page contains them.
  // Days are ISO strings, so comparing them as text follows the calendar.
  for (const dayOnHome of week.filter(({ date }) => date >= addDays(today, -2))) {
    const { date } = dayOnHome
    const { minutes, state, kind, goalMet } = await get<RecapDay>(`/recap?date=${date}&today=${today}`)
    const stamp = await get<StampDay>(`/stamps/${date}`)
    // Stays empty for a day of the previous month. On 2025-03-01, the days 02-27 and 02-28 are
    // therefore compared between the home page and the recap only.
    const dayInMonth = stampMonth.days.filter(day => day.date === date)
    // The equality is strict, so the object built here must have exactly the fields of a day on
    // the home page. A field added there must be added here too.
    figures[date] = [dayOnHome, { date, minutes, state, kind }, ...dayInMonth]
    // `goalMet` is compared separately, since it is not among the fields compared above.
    figures[`stamp of ${date}`] = [[minutes, kind, goalMet], [stamp.minutes, stamp.kind, stamp.goalMet]]
  }
  return figures
}

/**
 * Checks the previous year in full as well as the current one, and adds the number of books that
 * the home page and the profile show for the current year.
 */
async function yearFigures(reader: CachedReader, friend: CachedReader, today: Day): Promise<FiguresThatMustAgree> {
  const thisYear = Number(today.slice(0, 4))
  const home = await reader.get<HomeData>(`/home?date=${today}`)
  const profile = await friend.get<PersonProfile>(`/social/users/${reader.username}?today=${today}`)
  const stats = await reader.get<YearStats>(`/stats/year?year=${thisYear}&today=${today}`)
  return {
    'books this year': [home.booksReadThisYear, profile.booksThisYear, stats.totals.books],
    ...await figuresOfYear(reader, friend, thisYear - 1, today),
    ...await figuresOfYear(reader, friend, thisYear, today),
  }
}

async function figuresOfYear(
  { get, username }: CachedReader, friend: CachedReader, year: number, today: Day,
): Promise<FiguresThatMustAgree> {
  const [from, to] = [`${year}-01-01`, `${year}-12-31`]
  const stats = await get<YearStats>(`/stats/year?year=${year}&today=${today}`)
  const review = await get<YearReview>(`/stats/year-review?year=${year}&today=${today}`)
  const allTime = await get<AllTimeStats>('/stats/all')
  const period = await get<AllTimeStats>(`/stats/all?from=${from}&to=${to}`)
  const top5 = await get<Top5List>(`/top5/${year}`)
  // A plan also contains the results of the year before it, so the figures of 2024 are found in
  // the plan for 2025.
  const nextPlan = await get<GoalPlan>(`/goals/plan?year=${year + 1}&today=${today}`)
  // Only side `a` is used here, the reader's own year. The next request lets the friend compare,
  // and there side `b` is the reader.
  const { a: ownYear } = await get<StatsComparison>(`/stats/compare?a=year:${year}&b=period:${from}..${to}&today=${today}`)
  const { b: friendYear } = await friend.get<StatsComparison>(`/stats/compare?a=year:${year}&b=friend:${username}&today=${today}`)
  const recap = await get<RecapDay>(`/recap?date=${to}&from=${from}&today=${today}`)
  // A month without books is not requested and counts as 0 pages. `Promise.all` keeps the order of
  // the months, so index 0 stays January and is requested as month 1.
  const months = await Promise.all(stats.perMonth.map(async (books, index) => books
    ? (await get<MonthStats>(`/stats/month?month=${year}-${pad(index + 1)}&today=${today}`)).totals
    : { books, pages: 0 }))
  // Sources in another form are converted first: the recap also lists unfinished books and gives
  // minutes, and a year without an entry in `perYear` counts as 0 books.
  return {
    [`books of ${year}`]: [
      stats.totals.books, sum(stats.perMonth), review.totals.books, period.totals.books, top5.candidates.length,
      nextPlan.prevBooks, ownYear.totals.books, friendYear.totals.books,
      allTime.perYear.find(entry => entry.year === year)?.books ?? 0,
      recap.books.filter(book => book.finished).length,
    ],
    [`months of ${year}`]: [
      stats.perMonth, review.perMonth, ownYear.perMonth, friendYear.perMonth, months.map(({ books }) => books),
    ],
    [`pages of ${year}`]: [
      stats.totals.pages, review.totals.pages, period.totals.pages, ownYear.totals.pages, friendYear.totals.pages,
      sum(months.map(({ pages }) => pages)),
    ],
    [`hours of ${year}`]: [
      stats.totals.hours, hours(recap.minutes), period.totals.hours, ownYear.totals.hours, friendYear.totals.hours,
      review.totals.hours, nextPlan.prevHours,
    ],
    [`genres of ${year}`]: [stats.genres, review.genres],
    [`top 5 of ${year}`]: [top5.books, review.top5],
    [`thickest of ${year}`]: [period.thickest, review.thickest],
    [`rating of ${year}`]: [period.totals.avgRating, ownYear.totals.avgRating, friendYear.totals.avgRating],
  }
}

async function bookFigures({ get }: CachedReader): Promise<FiguresThatMustAgree> {
  const library = await get<UserBook[]>('/library')
  const privacy = await get<ShelfPrivacy>('/privacy/shelves')
  const home = await get<HomeBooks>('/home/books')
  const bookCount = await get<{ books: number }>('/stats/count')
  const stats = await get<AllTimeStats>('/stats/all')
  // The range is wide enough to take in the whole reading history, so that the minutes of each
  // book can be compared with its total in the library.
  const recap = await get<RecapDay>('/recap?date=2199-12-31&from=1900-01-01&today=2199-12-31')
  const finishedBooks = library.filter(({ status }) => status === 'read')
  const isReading = library.some(({ status }) => status === 'reading')
  // A set of work ids counts a work once, even if the library has several private copies of it.
  const privateWorks = new Set(library.filter(book => book.private).map(({ book }) => book.id))
  // Books without minutes are left out on both sides. Both lists are sorted in the same way, so
  // the order of the responses does not matter.
  return {
    'minutes of books': [
      library.map(book => book.minutesTotal).filter(minutes => minutes > 0).sort(),
      recap.books.map(book => book.minutes).filter(minutes => minutes > 0).sort(),
    ],
    'finished books': [finishedBooks.length, bookCount.books, stats.totals.books],
    'whether a book is in progress': [home.automatic !== null, isReading],
    'private books': [privateWorks.size, privacy.privateBooks.count],
    ...await shelfFigures({ get }, library, privacy),
  }
}

async function shelfFigures(
  { get }: Pick<CachedReader, 'get'>, library: UserBook[], { builtin, custom }: ShelfPrivacy,
): Promise<FiguresThatMustAgree> {
  const customShelves = await get<CustomShelf[]>('/shelves')
  const figures: FiguresThatMustAgree = {}
  for (const { key, id, count } of [...builtin, ...custom]) {
    // A shelf with an id is requested by that id, and one without an id by its key. `counts` uses
    // the same name.
    const tab = id ?? key
    const { items, counts } = await get<ShelfTabBooks>(`/shelf/books?tab=${tab}`)
    // This is a list so that a shelf missing from `/shelves` adds no value. An `undefined` in its
    // place would be reported as a difference.
    const countsInShelfList = customShelves.filter(shelf => shelf.id === id).map(shelf => shelf.count)
    figures[`books on ${tab}`] = [items.length, counts[tab], count, ...countsInShelfList]
    for (const book of items) {
      // The position is cleared because the library is expected to give null there, while a shelf
      // can give the book a place. All other fields must be equal.
      figures[`book ${book.id}`] = [{ ...book, position: null }, library.find(({ id }) => id === book.id)]
    }
  }
  return figures
}

async function seasonFigures(
  { get, id }: CachedReader, friend: CachedReader, today: Day,
): Promise<FiguresThatMustAgree> {
  const { season: seasonOnOverview } = await get<ChallengeOverview>(`/challenges?today=${today}`)
  const { items: badges } = await get<AchievementList>(`/achievements?today=${today}`)
  const seasonChallenge = await get<SeasonChallenge>(`/challenges/season?today=${today}`)
  const { season, year, start, end, done, total, daysLeft, tasks } = seasonChallenge
  // Limits the statistics to the first and last day of the season, so that they cover the same
  // days as the challenge.
  const { totals } = await get<AllTimeStats>(`/stats/all?from=${start}&to=${end}`)
  const { friends } = await friend.get<SeasonChallenge>(`/challenges/season?today=${today}`)
  const badge = badges.find(({ key }) => key === `season_${season}_${year}`)
  const progressOf = (taskKey: string) => tasks.find(({ key }) => key === taskKey)?.progress
  // A friend's list without this reader counts as 0 tasks done. A missing badge or a missing task
  // for books stays `undefined` and is reported.
  return {
    season: [seasonOnOverview, { season, done, total, daysLeft }],
    'season tasks': [done, badge?.progress, friends.find(({ user }) => user.id === id)?.done ?? 0],
    'season badge': [seasonChallenge.badgeEarned, badge?.earned],
    'books of the season': [seasonChallenge.books.length, progressOf('books'), totals.books],
    'hours of the season': [hours(progressOf('minutes') ?? 0), totals.hours],
  }
}

async function badgeFigures({ get }: CachedReader, today: Day): Promise<FiguresThatMustAgree> {
  // `counts` receives everything in the response except the badges themselves.
  const { items: badges, ...counts } = await get<AchievementList>(`/achievements?today=${today}`)
  const overview = await get<ChallengeOverview>(`/challenges?today=${today}`)
  const home = await get<HomeData>(`/home?date=${today}`)
  const { totals } = await get<AllTimeStats>('/stats/all')
  const badge = (key: string) => badges.find(item => item.key === key)
  // The fact of the badge for hours is the number of timed sessions.
  const [badgeBooks, badgeHours, badgePages] = [badge('books')?.fact, badge('hours')?.progress, badge('pages')?.fact]
  // Collects the keys of single levels, not of badges, since the news on the home page is matched
  // by the key of a level.
  const earnedKeys = badges.flatMap(({ levels }) => levels.filter(({ earnedAt }) => earnedAt)).map(({ key }) => key)
  const newButNotEarned = home.badges.new.filter(({ key }) => !earnedKeys.includes(key))
  // Finds badges whose next level is due: at level 1 of 3, a progress of 50 with a target of 50 is
  // listed. A badge at its last level is left out, as it has no further level to earn.
  const reachedButNotEarned = badges.filter(({ level, levels, progress, target }) =>
    level < levels.length && progress >= target)
  // The two lists of faulty badges are compared with an empty list, so any badge in them is
  // reported by name.
  return {
    badges: [counts.earned, overview.badgesEarned],
    'levels of badges': [counts.levels, sum(badges.map(({ level }) => level))],
    'news of badges that are not earned': [newButNotEarned, []],
    'levels reached but not earned': [reachedButNotEarned, []],
    'finished books, as badges count them': [badgeBooks, totals.books],
    'hours, as badges count them': [badgeHours, totals.hours],
    'pages, as badges count them': [badgePages, totals.pages],
  }
}

async function challengeFigures({ get }: CachedReader, today: Day): Promise<FiguresThatMustAgree> {
  const { active, completed } = await get<ChallengeOverview>(`/challenges?today=${today}`)
  const figures: FiguresThatMustAgree = {}
  for (const summary of [...active, ...completed]) {
    const { id, kind, done } = summary
    // Takes out the parts that only the full challenge has. What remains in `challenge` must match
    // the summary.
    const { count, slots, books, ...challenge } = await get<Challenge>(`/challenges/${id}?today=${today}`)
    const { config, stoppedCustomTexts } = challenge
    // The summary lacks `config` and `stoppedCustomTexts`, so they are copied from the challenge
    // to let the strict comparison check the other fields.
    figures[`${kind} ${id}`] = [{ ...summary, config, stoppedCustomTexts }, challenge]
    // A challenge with a `count` is a goal and is checked against plan and statistics. Any other
    // counts one for each slot that holds a book.
    if (count) Object.assign(figures, await goalFigures({ get }, summary, count, books.length, today))
    else figures[`filled slots of ${id}`] = [done, slots.filter(({ book }) => book).length]
  }
  return figures
}

async function goalFigures(
  { get }: Pick<CachedReader, 'get'>, { year, done, total, onTrack }: ChallengeSummary, count: CountPart,
  bookCount: number, today: Day,
): Promise<FiguresThatMustAgree> {
  const plan = await get<GoalPlan>(`/goals/plan?year=${year}&today=${today}`)
  const stats = await get<YearStats>(`/stats/year?year=${year}&today=${today}`)
  // A goal that is on track never forecasts less than its target. With a target of 24 and a plan
  // that forecasts 22, the challenge must show 24 if it is on track and 22 if not.
  const forecastAtLeastTarget = Math.max(count.target ?? 0, plan.forecast)
  // A goal without a target has null in `count` and in the plan but 0 as `total`, hence `total ||
  // null`.
  return {
    [`goal of ${year}`]: [count.target, plan.booksPerYear, total || null],
    [`read for the goal of ${year}`]: [count.read, done, stats.totals.books, bookCount],
    [`forecast for ${year}`]: [count.forecast, count.onTrack ? forecastAtLeastTarget : plan.forecast],
    [`pace of ${year}`]: [count.onTrack, onTrack],
  }
}
