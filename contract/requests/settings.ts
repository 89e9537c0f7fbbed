/*
 * Checks changes to notifications, privacy and content warnings, as well as feedback and data
 * exports. The three change objects are partial, so a client can send a single field.
 */
import { z } from 'zod'
import { exportSets, feedbackKinds, visibilities, warningDisplays, warningTopics } from '../keys'
import { base64, distinct, timeOfDay, trimmed } from './shared'

/**
 * The quiet times aren't compared with each other, so a span across midnight such as 22:00 to
 * 07:00 passes, and one of them can be sent alone.
 */
export const notificationsChange = z.object({
  reminderEnabled: z.boolean(),
  reminderTime: timeOfDay,
  streakRisk: z.boolean(),
  buddyClub: z.boolean(),
  friendRequests: z.boolean(),
  achievements: z.boolean(),
  authorReleases: z.boolean(),
  quietFrom: timeOfDay,
  quietTo: timeOfDay,
}).partial()

export const privacyChange = z.object({
  shelvesVisibility: z.enum(visibilities),
  reviewsVisibility: z.enum(visibilities),
  progressVisibility: z.enum(visibilities),
  discoverableByContacts: z.boolean(),
}).partial()

/**
 * An empty list of topics passes, a repeated topic doesn't.
 */
export const warningsChange = z.object({
  display: z.enum(warningDisplays),
  avoidTopics: distinct(z.enum(warningTopics)),
  warnOnAdd: z.boolean(),
  markInSearch: z.boolean(),
}).partial()

const deviceText = z.string().max(500)

/**
 * The text needs a visible character. The screenshots may be an empty list but can't be left out.
 */
export const feedbackInput = z.object({
  kind: z.enum(feedbackKinds),
  text: trimmed(1, 4000),
  includeDevice: z.boolean(),
  device: z.object({ appVersion: deviceText, os: deviceText, device: deviceText }).nullish(),
  screenshots: z.array(base64()).max(3),
})
export type FeedbackInput = z.infer<typeof feedbackInput>

/** All data as JSON, or one table as CSV. */
export const dataExport = z.discriminatedUnion('format', [
  z.object({ format: z.literal('json').default('json') }),
  z.object({ format: z.literal('csv'), set: z.enum(exportSets) }),
])
