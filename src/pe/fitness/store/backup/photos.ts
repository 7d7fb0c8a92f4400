import { fieldsOf } from '../../../../kit/plain-data.ts'
import { type StoreWorld, timeStamp } from '../world.ts'
import { dumpDatabase, idbRestore } from './dumps.ts'

/** The photos of observed lessons, which are too large to travel in the backup. */
export interface ListenPhotoPackage {
  format: typeof PHOTOS_FORMAT
  exported_at: string
  n: number
  photos: unknown[]
}

export const PHOTOS_FORMAT = 'mingtai.pe-listen-photos.v1'

const PHOTO_DATABASE = 'mingtai-pe-listen'

/** Rejects when the photos cannot be read: an empty package would pass for a whole one. */
export async function exportPhotosPackage(world: StoreWorld): Promise<ListenPhotoPackage> {
  const { stores } = await dumpDatabase(world, PHOTO_DATABASE)
  const photos = Object.values(stores).flatMap((rows) => rows.map(({ value }) => value))
  return { format: PHOTOS_FORMAT, exported_at: timeStamp(world), n: photos.length, photos }
}

/** Gives the number of photos that were stored. */
export async function importPhotosPackage(world: StoreWorld, file: unknown): Promise<number> {
  const { format, photos } = fieldsOf(file)
  if (format !== PHOTOS_FORMAT || !Array.isArray(photos)) throw new Error('不是合法的听课照片包')
  return idbRestore(world, PHOTO_DATABASE, {
    stores: { photos: photos.map((value: unknown) => ({ value })) },
  })
}
