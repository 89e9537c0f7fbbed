import { expect } from 'vitest'
import { addDays, dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/** Two time zones without daylight saving time, six hours apart. */
const lagos = { timezoneId: 'Africa/Lagos', offset: '+01:00' }
const bogota = { timezoneId: 'America/Bogota', offset: '-05:00' }

/** Day of the test week, local time and time zone. */
type Moment = [day: number, time: string, timeZone?: typeof lagos]

/** When each session is started, paused, resumed and stopped. */
const sessions: Moment[][] = [
  [[0, '23:35'], [1, '00:45']],
  [[1, '23:50'], [2, '00:20']],
  [[2, '22:00'], [2, '22:25'], [3, '07:00'], [3, '07:10']],
  [[3, '23:40'], [4, '00:15']],
  // After a flight to the west, the local date is the day before again.
  [[4, '23:30'], [5, '00:10'], [4, '22:00', bogota], [4, '22:30', bogota]],
  [[5, '23:35', bogota], [6, '00:15', bogota]],
  [[6, '21:00', bogota], [6, '21:10', bogota]],
]
const expectedMinutes = [25, 55, 45, 30, 85, 25, 25]

e2e('counts minutes for the right days if sessions last beyond midnight', async ({ page }) => {
  const call = await signUp(page, 'night.reader')
  const { id } = await addBook(call, 'Wuthering Heights', { status: 'reading' })
  const days = expectedMinutes.map((_, index) => addDays(dayKey(), index - 9))
  const device = await page.context().newCDPSession(page)
  const momentOf = ([day, time, { offset } = lagos]: Moment) => Date.parse(`${days[day]}T${time}:00${offset}`)
  const waitFor = async (moment: Moment) => {
    const { timezoneId } = moment[2] ?? lagos
    await device.send('Emulation.setTimezoneOverride', { timezoneId })
    await page.clock.fastForward(momentOf(moment) - await page.evaluate<number>('Date.now()'))
  }

  await page.clock.install({ time: momentOf([0, '20:00']) })
  await page.goto('/home')
  for (const [start, ...laterMoments] of sessions) {
    if (start) await waitFor(start)
    await page.goto(`/reading/${id}/session`)
    await page.getByText('Started on p. ').waitFor()
    for (const [index, moment] of laterMoments.entries()) {
      await waitFor(moment)
      await page.getByTestId(index < laterMoments.length - 1 ? 'session-toggle' : 'session-stop').click()
    }
    await page.getByTestId('session-done').click()
    await page.waitForURL('/home')
  }
  await page.getByTestId('home-today').getByText('7 days in a row').waitFor()

  // Loading the pages takes a little time, so round the minutes.
  const storedMinutes = await Promise.all(days.map(async day => (await call('GET', `/home?date=${day}`)).today.minutes))
  expect(storedMinutes.map(count => Math.round(count / 5) * 5)).toEqual(expectedMinutes)
})
