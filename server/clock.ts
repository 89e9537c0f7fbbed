// The server reads the time only here, so that tests and the demo can set it.

let readClock = () => new Date()

export function now(): Date {
  return readClock()
}

export const minuteMs = 60_000
export const hourMs = 60 * minuteMs
export const dayMs = 24 * hourMs

export function ago(milliseconds: number): Date {
  return new Date(now().getTime() - milliseconds)
}

export function utcDay(): string {
  return now().toISOString().slice(0, 10)
}

/** The current time in UTC for names of files and folders, which can't contain colons on Windows. */
export function fileTimestamp(): string {
  return now().toISOString().slice(0, 19).replaceAll(':', '-')
}

/** Today's date in a time zone, for requests that don't send the reader's date. */
export function todayIn(timeZone: string): string {
  return new Intl.DateTimeFormat('en-CA', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' }).format(now())
}

/** The hour of a moment in a time zone, from 0 to 23. */
export function hourIn(timeZone: string, moment: Date): number {
  return Number(new Intl.DateTimeFormat('en-GB', { timeZone, hour: 'numeric', hourCycle: 'h23' }).format(moment))
}

/** Stops the clock at a moment. With null, it shows the real time again. */
export function setClock(moment: Date | string | null) {
  const fixedTime = moment === null ? null : new Date(moment)
  readClock = () => new Date(fixedTime ?? Date.now())
}
