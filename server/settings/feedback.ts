import { isDeepStrictEqual } from 'node:util'
import { desc, eq } from 'drizzle-orm'
import type { Id } from '@contract/records'
import type { FeedbackInput } from '@contract/requests/settings'
import type { Db } from '../db'
import { feedback, users } from '../db/schema'
import { decodeJpeg } from '../pictures/decode'

/** Stores a report with the reader's current email address, which is used to reply by hand. */
export async function storeFeedback(db: Db, userId: Id, input: FeedbackInput) {
  const { kind, text, includeDevice, device, screenshots } = input
  for (const screenshot of screenshots) await decodeJpeg(screenshot, 'invalid_image', 'too_large')
  const [user] = await db.select({ email: users.email }).from(users).where(eq(users.id, userId))
  const report = { userId, email: user?.email, kind, text, device: includeDevice ? device : null, screenshots }

  // If the response got lost, the reader sends the same report again.
  const [lastReport] = await db.select().from(feedback).where(eq(feedback.userId, userId))
    .orderBy(desc(feedback.createdAt)).limit(1)
  const isRepeated = lastReport !== undefined && isSameReport(report, lastReport)
  if (!isRepeated) await db.insert(feedback).values(report)
}

function isSameReport(report: typeof feedback.$inferInsert, storedReport: typeof feedback.$inferSelect): boolean {
  const { userId, email, kind, text, device, screenshots } = storedReport
  return isDeepStrictEqual(report, { userId, email, kind, text, device, screenshots })
}
