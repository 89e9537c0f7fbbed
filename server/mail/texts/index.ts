import type { Locale } from '@contract/keys'
import { oneLine } from '@contract/oneLine'
import { de } from './de'
import { en } from './en'
import { es } from './es'
import { fr } from './fr'
import { nl } from './nl'
import { pl } from './pl'
import { pt } from './pt'

/** One form a plural of the language, from the smallest number up; a single one stands for every number. */
type Forms = readonly [string, ...string[]]

interface Mail {
  subject: Forms
  text: Forms
}

/** What mails say. In curly brackets stand names, titles and numbers. */
export interface Texts {
  greeting: string
  /** The link stands before its last lines. */
  passwordReset: { subject: string, text: string, unasked: string }
  switchOff: string
  offPage: { title: string, button: string, done: string }
  reminderEnabled: Mail
  /** The text tells of days; it ends with the minutes that are left to read. */
  streakRisk: Mail & { weeks: Forms, minutesLeft: Forms }
  friendRequests: Mail
  buddyClub: Mail & { readInvitation: string, clubInvitation: string, nextBook: string, messages: Forms }
  achievements: Mail
  authorReleases: Mail
}

const texts: Record<Locale, Texts> = { en, nl, de, fr, es, pt, pl }

export const textsIn = (locale: Locale | null): Texts => texts[locale ?? 'en']

export function pluralize(forms: Forms, n: number, locale: Locale | null): string {
  const category = new Intl.PluralRules(locale ?? 'en').select(n)
  const indexes: Partial<Record<Intl.LDMLPluralRule, number>> = { one: 0, few: 1 }
  const form = forms[indexes[category] ?? forms.length - 1]
  return interpolate(form ?? forms[0], { n })
}

/** Puts values into a text. Whoever wrote them, they add no line to it. */
export function interpolate(text: string, values: Record<string, string | number>): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => oneLine(String(values[name] ?? placeholder)))
}
