import { eq, lt } from 'drizzle-orm'
import type { NotificationSwitch } from '@contract/keys'
import { oneLine } from '@contract/oneLine'
import { ago, dayLength, now } from '../clock'
import { notices } from '../db/schema'
import { describeError } from '../log'
import { MailError } from '../mail'
import { interpolate, pluralize, textsIn } from '../mail/texts'
import type { Services } from '../services'
import type { Recipient } from './recipients'
import { buildUnsubscribeLink } from './unsubscribeLink'

export interface Notice {
  kind: NotificationSwitch
  /** Chooses the plural in subject and text. */
  count: number
  /** In place of the usual text of its kind. */
  text?: string
  lines?: string[]
  /** Where the link leads, inside Ruvo. */
  path: string
}

/**
 * Sends one mail, unless one of this kind has gone out today. It is noted before it goes, so that two servers never
 * send the same; while the mail service is away the note goes again, and the next round tries once more.
 */
export async function sendNotice(services: Services, reader: Recipient, notice: Notice) {
  const { db, config, mail } = services
  const { kind, count, text, lines = [], path } = notice
  const [savedNotice] = await db.insert(notices).values({ userId: reader.id, kind, key: reader.day, sentAt: now() })
    .onConflictDoNothing().returning({ id: notices.id })
  if (!savedNotice) return

  const texts = textsIn(reader.locale)
  const unsubscribeLink = await buildUnsubscribeLink(db, config, reader.id, kind)
  const parts = [
    interpolate(texts.greeting, { name: reader.name }),
    text ?? pluralize(texts[kind].text, count, reader.locale),
    ...lines.length ? [lines.map(line => `– ${oneLine(line)}`).join('\n')] : [],
    `${config.webOrigin}${path}`,
    `${texts.switchOff}\n${unsubscribeLink}`,
  ]
  try {
    await mail.send({
      to: reader.email,
      subject: pluralize(texts[kind].subject, count, reader.locale),
      text: parts.join('\n\n'),
      headers: { 'List-Unsubscribe': `<${unsubscribeLink}>`, 'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click' },
    })
  } catch (error) {
    // One address that takes no mail must not keep the others from theirs.
    if (error instanceof MailError && error.isMessageRejected) return console.error(describeError(error))
    await db.delete(notices).where(eq(notices.id, savedNotice.id))
    throw error
  }
}

/** Longer than any round looks back. */
export async function deleteOldNotices({ db }: Services) {
  await db.delete(notices).where(lt(notices.createdAt, ago(8 * dayLength)))
}
