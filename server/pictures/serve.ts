import { and, asc, desc, eq, isNull, or, sql, type SQL } from 'drizzle-orm'
import { coverWidths } from '@contract/keys'
import type { Id } from '@contract/records'
import type { Db } from '../db'
import { pictureSizes, pictures, users, type PictureKind } from '../db/schema'
import { ApiError } from '../http/errors'

const maxWidth = 384

/** Returns the requested width, or the largest one if the request has no supported width. */
export function parseWidth(requestedWidth: string | undefined): number {
  return coverWidths.find(width => String(width) === requestedWidth) ?? maxWidth
}

/** Serves a picture by its file name. Any web page may load it, even into a canvas, without signing in. */
export function servePicture(db: Db, kind: PictureKind, file: string, width: number): Promise<Response> {
  const hasFileName = and(eq(pictures.file, file), eq(pictures.kind, kind))
  return servePictureWhere(db, hasFileName, width, 'public, max-age=31536000, immutable')
}

/** Serves a picture at an address that may later have another picture, so the caller decides how to cache it. */
export function servePictureById(db: Db, id: Id, width: number, cacheControl: string): Promise<Response> {
  return servePictureWhere(db, eq(pictures.id, id), width, cacheControl)
}

async function servePictureWhere(
  db: Db, condition: SQL | undefined, width: number, cacheControl: string,
): Promise<Response> {
  const isWideEnough = sql`picture_sizes.width >= ${width}`
  const narrowestElseWidest = sql`case when ${isWideEnough} then picture_sizes.width else -picture_sizes.width end`
  const hasActiveOwnerOrNone = or(isNull(users.id), isNull(users.erasureAt))
  const [picture] = await db.select({ type: pictureSizes.type, data: pictureSizes.data })
    .from(pictures)
    .innerJoin(pictureSizes, eq(pictureSizes.pictureId, pictures.id))
    .leftJoin(users, eq(users.id, pictures.userId))
    .where(and(condition, hasActiveOwnerOrNone))
    // Choose the smallest size that is wide enough, else the widest one.
    .orderBy(desc(isWideEnough), asc(narrowestElseWidest))
    .limit(1)
  if (!picture) throw new ApiError('not_found')
  return pictureResponse(picture, cacheControl)
}

function pictureResponse({ type, data }: { type: string, data: Buffer }, cacheControl: string): Response {
  return new Response(new Uint8Array(data), {
    headers: {
      'Content-Type': type,
      'Content-Length': String(data.length),
      'Cache-Control': cacheControl,
      'Access-Control-Allow-Origin': '*',
      'Cross-Origin-Resource-Policy': 'cross-origin',
    },
  })
}
