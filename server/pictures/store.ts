import { randomBytes } from 'node:crypto'
import sharp from 'sharp'
import { coverWidths } from '@contract/keys'
import type { Id } from '@contract/records'
import type { Db } from '../db'
import { pictureSizes, pictures, type PictureKind } from '../db/schema'
import { requireFound } from '../http/errors'
import type { DecodedPicture } from './decode'
import { mainColour } from './tint'

const widthsByKind: Record<PictureKind, readonly number[]> = { cover: coverWidths, photo: coverWidths, avatar: [512] }

export interface PreparedPicture {
  kind: PictureKind
  tint: string | null
  sizes: { width: number, data: Buffer }[]
}

/**
 * Resizes a picture to all widths that its kind needs, but never enlarges it. This is slow, so call it before a
 * transaction, not inside it. Small errors in the file are ignored, since some cameras write them into every photo.
 */
export async function preparePicture({ bytes, width }: DecodedPicture, kind: PictureKind): Promise<PreparedPicture> {
  const targetWidths = new Set(widthsByKind[kind].map(targetWidth => Math.min(targetWidth, width)))
  const resize = async (targetWidth: number) => ({ width: targetWidth, data: await resizeToJpeg(bytes, targetWidth) })
  const [tint, ...sizes] = await Promise.all([mainColour(bytes), ...[...targetWidths].map(resize)])
  return { kind, tint, sizes }
}

/** Encoding the picture again also removes its metadata, such as the location. */
function resizeToJpeg(bytes: Buffer, width: number): Promise<Buffer> {
  return sharp(bytes, { failOn: 'none' }).autoOrient().resize({ width, withoutEnlargement: true })
    .flatten({ background: '#fff' }).jpeg({ quality: 82, mozjpeg: true }).toBuffer()
}

/** Stores a picture and returns its id. `userId` is the reader who owns it. Covers of the catalogue have no owner. */
export async function storePicture(tx: Db, { kind, tint, sizes }: PreparedPicture, userId?: Id): Promise<Id> {
  const file = `${randomBytes(16).toString('hex')}.jpg`
  const [picture] = await tx.insert(pictures).values({ file, kind, tint, userId }).returning({ id: pictures.id })
  const { id } = requireFound(picture)
  await tx.insert(pictureSizes).values(sizes.map(size => ({ ...size, pictureId: id, type: 'image/jpeg' })))
  return id
}
