import { and, eq, sql, type SQL } from 'drizzle-orm'
import type { BookCover, CoverChoice, EditionCover, Id } from '@contract/records'
import type { CoverChoiceRequest, CoverReport } from '@contract/requests/books'
import { awardBadges } from '../badges/award'
import { todayIn } from '../clock'
import { firstRow, isUniqueViolation, queryJson, type Db, type JsonText } from '../db'
import { coverChoices, coverReports, pictures, userBooks, works } from '../db/schema'
import type { Reader } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { decodeJpeg } from '../pictures/decode'
import { preparePicture, storePicture, type PreparedPicture } from '../pictures/store'
import { coverTint, coverUrl, viewerJoins } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { requireWork } from './works'

/** Returns the cover that the reader now sees. It is the response to every change of a cover. */
async function loadBookCover(db: Db, reader: Id, workId: Id): Promise<JsonText<BookCover>> {
  return requireFound(await queryJson<BookCover>(db, sql`
    select ${jsonObject<BookCover>({ id: works.id, coverUrl, coverTint })} from works ${viewerJoins(reader)}
    where works.id = ${workId}`))
}

/** The work's covers that the reader has reported and the operator hasn't reviewed yet. */
const reportedPictures = (reader: Id) => sql`(
  select picture_id from cover_reports where user_id = ${reader} and work_id = works.id and closed_at is null)`

const maxEditions = 30

/** The covers of a work's editions, except the work's own cover. For a query with `works`. */
function editionCovers(reader: Id): SQL {
  const edition = jsonObject<EditionCover>({
    id: sql`editions.id`,
    coverUrl: sql`'/api/covers/' || file`,
    publisher: sql`publisher`,
    language: sql`language`,
    year: sql`year`,
  })
  // Covers that many readers have chosen come first.
  const timesChosen = sql`(select count(*) from cover_choices where choice = 'edition' and edition_id = editions.id)`
  return sql`
    select ${edition} as record from editions join pictures on pictures.id = cover_id
    where editions.work_id = works.id and cover_id is distinct from works.cover_id
      and cover_id not in ${reportedPictures(reader)}
    order by ${timesChosen} desc, year desc nulls last, editions.id limit ${maxEditions}`
}

export async function loadCoverChoice(db: Db, reader: Id, workId: Id): Promise<JsonText<CoverChoice>> {
  const choice = jsonObject<CoverChoice>({
    choice: sql`coalesce(choice, 'work')`,
    editionId: sql`case when choice = 'edition' then edition_id end`,
    workCoverUrl: sql`case when cover_id not in ${reportedPictures(reader)} then '/api/covers/' || cover_file end`,
    photoUrl: sql`(select '/api/cover-photos/' || file from pictures where id = photo_id)`,
    reported: sql`exists ${reportedPictures(reader)}`,
    editions: sql`coalesce((select json_agg(record) from (${editionCovers(reader)}) editions), '[]')`,
  })
  return requireFound(await queryJson<CoverChoice>(db, sql`
    select ${choice} from works left join cover_choices on work_id = works.id and user_id = ${reader}
    where works.id = ${workId}`))
}

/** Changes a cover and returns the new one. Its colour may complete a colour challenge, so this also awards badges. */
function changeCover(db: Db, { id: reader, timeZone }: Reader, workId: Id, change: (tx: Db) => Promise<void>) {
  // The transaction runs changes one after another. Otherwise, two photos sent at once would both stay in the database.
  return libraryTransaction(db, reader, async tx => {
    await requireWork(tx, workId)
    await change(tx)
    const [book] = await tx.select({ id: userBooks.id }).from(userBooks)
      .where(and(eq(userBooks.userId, reader), eq(userBooks.workId, workId), eq(userBooks.newest, true)))
    if (book) await awardBadges(tx, reader, { today: todayIn(timeZone), changed: ['covers'], userBookId: book.id })
    return loadBookCover(tx, reader, workId)
  })
}

export function chooseCover(db: Db, reader: Reader, workId: Id, request: CoverChoiceRequest) {
  return changeCover(db, reader, workId, async tx => {
    const { choice } = request
    const editionId = request.choice === 'edition' ? request.editionId : null
    if (editionId) {
      requireFound(await firstRow(tx, sql`
        select from editions where id = ${editionId} and work_id = ${workId} and cover_id is not null`))
    }
    if (choice === 'photo') {
      requireFound(await firstRow(tx, sql`
        select from cover_choices where user_id = ${reader.id} and work_id = ${workId} and photo_id is not null`))
    }
    await tx.insert(coverChoices).values({ userId: reader.id, workId, choice, editionId })
      .onConflictDoUpdate({ target: [coverChoices.userId, coverChoices.workId], set: { choice, editionId } })
  })
}

export async function setCoverPhoto(db: Db, reader: Reader, workId: Id, image: string) {
  const photo = await preparePicture(await decodeJpeg(image), 'photo')
  return changeCover(db, reader, workId, tx => saveCoverPhoto(tx, reader.id, workId, photo))
}

/** Makes a photo the reader's cover of a work, and deletes their previous photo. */
export async function saveCoverPhoto(tx: Db, reader: Id, workId: Id, photo: PreparedPicture) {
  const previousPhoto = await firstRow<{ id: Id | null }>(tx, sql`
    select photo_id as id from cover_choices where user_id = ${reader} and work_id = ${workId} for update`)
  const choiceColumns = { choice: 'photo', editionId: null, photoId: await storePicture(tx, photo, reader) } as const
  await tx.insert(coverChoices).values({ userId: reader, workId, ...choiceColumns })
    .onConflictDoUpdate({ target: [coverChoices.userId, coverChoices.workId], set: choiceColumns })
  if (previousPhoto?.id) await tx.delete(pictures).where(sql`pictures.id = ${previousPhoto.id}`)
}

/** Reports the cover that the reader sees: the work's or that of the edition they chose. */
export function reportCover(db: Db, reader: Reader, workId: Id, report: CoverReport) {
  return changeCover(db, reader, workId, async tx => {
    const hasChosenCover = sql`chosen.work_id is not null`
    const shownPicture = requireFound(await firstRow<{ id: Id | null, kind: string | null }>(tx, sql`
      select id, kind from pictures where id = (
        select case when ${hasChosenCover} then chosen.picture_id else works.cover_id end
        from works ${viewerJoins(reader.id)} where works.id = ${workId})`))
    if (!shownPicture.id || shownPicture.kind !== 'cover') throw new ApiError('not_found')
    try {
      await tx.insert(coverReports).values({ userId: reader.id, workId, pictureId: shownPicture.id, ...report })
    } catch (error) {
      throw isUniqueViolation(error, 'cover_reports_open') ? new ApiError('already_reported') : error
    }
  })
}
