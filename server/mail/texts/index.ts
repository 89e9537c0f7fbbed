import type { Locale } from '@contract/keys'
import { oneLine } from '@contract/oneLine'
import { de } from './de'
import { en } from './en'
import { es } from './es'
import { fr } from './fr'
import { nl } from './nl'
import { pl } from './pl'
import { pt } from './pt'

/** One text for each plural form of the language, singular first. A single text is used for all numbers. */
type Forms = readonly [string, ...string[]]

interface Mail {
  subject: Forms
  text: Forms
}

/** The texts of mails. `interpolate` fills in the placeholders in curly brackets. */
export interface Texts {
  greeting: string
  /** The link is inserted between `text` and `unasked`. */
  passwordReset: { subject: string, text: string, unasked: string }
  switchOff: string
  offPage: { title: string, button: string, done: string }
  reminderEnabled: Mail
  /** `text` states the streak in days, and `weeks` in weeks. `minutesLeft` is appended to them. */
  streakRisk: Mail & { weeks: Forms, minutesLeft: Forms }
  friendRequests: Mail
  buddyClub: Mail & { readInvitation: string, clubInvitation: string, nextBook: string, messages: Forms }
  achievements: Mail
  authorReleases: Mail
}

const texts: Record<Locale, Texts> = { en, nl, de, fr, es, pt, pl }

export const textsIn = (locale: Locale | null): Texts => texts[locale ?? 'en']

export function pluralize(forms: Forms, count: number, locale: Locale | null): string {
  const [singular] = forms
  const category = new Intl.PluralRules(locale ?? 'en').select(count)
  const formsByCategory: Partial<Record<Intl.LDMLPluralRule, string>> = { one: singular, few: forms[1] }
  const form = formsByCategory[category] ?? forms.at(-1) ?? singular
  return interpolate(form, { n: count })
}

/** Fills in the placeholders of a text. Line breaks are removed, so that a reader's name can't add lines to a mail. */
export function interpolate(text: string, values: Record<string, string | number>): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => oneLine(String(values[name] ?? placeholder)))
}
