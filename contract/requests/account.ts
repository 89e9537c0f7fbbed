/*
 * Checks and normalises what a client sends about an account, from signing up to deletion. Field
 * schemas such as `email` and `username` clean the text before they test it, and the request
 * objects reuse them, so a value gets the same form whether it is set at sign-up or changed later.
 * Changes to the profile and settings are partial: an omitted field passes and stays absent from
 * the result.
 */
import { z } from 'zod'
import {
  appearances, genres, homeBlockKeys, locales, skins, stampStyles,
} from '../keys'
import { goodreadsPathRule, instagramHandleRule } from '../profileLinks'
import { base64, code, line, timeOfDay, trimmed } from './shared'

const emailPattern = /^[^\s@,;<>()"\\]+@[^\s@,;<>()"\\]+\.[^\s@,;<>()"\\]+$/

// Check the length first, since the pattern would take minutes on a million dots.
export const email = z.string(code('invalid_email')).trim().toLowerCase()
  .max(254, { error: code('invalid_email'), abort: true }).regex(emailPattern, code('invalid_email'))

export const usernameForm = /^[a-z0-9._]{3,30}$/

export const username = z.string(code('invalid_username')).trim()
  .transform(text => text.replace(/^@/, '').toLowerCase())
  .pipe(z.string().regex(usernameForm, code('invalid_username')))

const displayName = line(60, code('invalid_display_name'))

/** Passwords are never trimmed. The upper limit only keeps hashing fast. */
export const newPassword = z.string(code('weak_password')).min(10, code('weak_password')).max(1000)
/**
 * Has no minimum length, unlike `newPassword`, so an existing password that is shorter than the
 * present rule still passes this schema.
 */
const password = z.string().max(1000)

export const signUp = z.object({ email, username, displayName, password: newPassword })
export type SignUp = z.infer<typeof signUp>

export const signIn = z.object({ login: z.string().trim().toLowerCase().max(254), password })
export type SignIn = z.infer<typeof signIn>

export const usernameQuery = z.object({ username: z.string() })

export const resetRequest = z.object({ email })
export const resetConfirmation = z.object({
  token: z.string(code('invalid_token')).max(100, code('invalid_token')),
  password: newPassword,
})

/** "@name", "name" or a link to the profile. An empty text clears the field. */
const instagram = z.string(code('invalid_instagram')).trim().toLowerCase()
  .transform(text => text.replace(/^(https?:\/\/)?(www\.)?instagram\.com\//, '').replace(/[?#].*$/, '')
    .replace(/^@|\/$/g, ''))
  .refine(text => text === '' || instagramHandleRule.test(text), code('invalid_instagram'))

/** Accepts a link to the profile, and keeps its path. */
const goodreads = z.string(code('invalid_goodreads')).trim().max(1000, code('invalid_goodreads'))
  .transform(text => text.replace(/^(https?:\/\/)?(www\.)?goodreads\.com(?=\/|$)/i, '').replace(/[?#].*$/, '')
    .replace(/^\/+|\/+$/g, ''))
  .refine(text => text === '' || goodreadsPathRule.test(text), code('invalid_goodreads'))

/**
 * An omitted field differs from an empty one: `bio`, `instagram` and `goodreads` accept an empty
 * text, while `displayName` and `username` don't.
 */
export const profileChange = z.object({
  displayName,
  username,
  bio: trimmed(0, 300, code('bio_too_long')),
  instagram,
  goodreads,
}).partial()
export type ProfileChange = z.infer<typeof profileChange>

const homeBlock = z.object({ key: z.enum(homeBlockKeys), visible: z.boolean().default(true) })

/**
 * Favourite genres come out in the order of `genres` and without duplicates, because the transform
 * filters the full list instead of the input. Home blocks keep the order in which they were sent,
 * but a repeated key is rejected. For `locale` and `appearance`, null is a value of its own and
 * differs from leaving the field out.
 */
export const settingsChange = z.object({
  locale: z.enum(locales).nullable(),
  appearance: z.enum(appearances).nullable(),
  theme: z.enum(skins),
  pageTurn: z.boolean(),
  motion: z.boolean(),
  favouriteGenres: z.array(z.enum(genres)).max(100)
    .transform(chosen => genres.filter(genre => chosen.includes(genre))),
  onboarded: z.boolean(),
  reminderEnabled: z.boolean(),
  reminderTime: timeOfDay,
  dailyGoalMinutes: z.int().min(5).max(240),
  homeBlocks: z.array(homeBlock).max(homeBlockKeys.length)
    .refine(blocks => new Set(blocks.map(block => block.key)).size === blocks.length),
  stampStyle: z.enum(stampStyles),
}).partial()
export type SettingsChange = z.infer<typeof settingsChange>

/** Accepts only names of time zones, since Node.js and PostgreSQL read offsets like `+05:30` differently. */
function isTimeZone(name: string): boolean {
  // The constructor throws a RangeError for a time zone that it doesn't know, so the exception is
  // the answer "no" here and not a failure.
  try {
    // The first letter is tested before the constructor runs, which rules out offsets, since they
    // start with a sign. The formatter itself is discarded.
    return /^[a-z]/i.test(name) && Boolean(new Intl.DateTimeFormat('en', { timeZone: name }))
  } catch {
    return false
  }
}
export const timeZoneChange = z.object({ timeZone: z.string().max(100).refine(isTimeZone) })

export const avatar = z.object({ image: base64() })

export const emailChange = z.object({ email, password })
export const passwordChange = z.object({ currentPassword: password, newPassword })
export const deletion = z.object({ password })
