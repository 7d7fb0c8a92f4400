import * as v from 'valibot'
import { type Answer, plain } from '../../common/server.ts'
import { newSecret } from './secrets.ts'
import { type Db, table } from './store.ts'

export const MEDIA_PATH = '/media/'

/** A file field of a multipart body. Other kinds of picture could carry a script. */
export const picture = v.strictObject({
  type: v.picklist(['image/jpeg', 'image/png', 'image/webp', 'image/heic']),
  base64: v.pipe(v.string(), v.nonEmpty(), v.maxLength(14_000_000)),
})
type Picture = v.InferOutput<typeof picture>

const pictures = table<Picture & { id: string }>('picture')

/** The fields of a multipart body, for a route's schema like any JSON; nothing for a body of another kind. */
export async function readForm(type: string, bytes: Buffer): Promise<object | undefined> {
  if (!type.startsWith('multipart/form-data')) return undefined
  const form = await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } })
    .formData()
    .catch(() => new FormData())
  const fields = [...form].map(async ([name, value]) => [
    name,
    typeof value === 'string'
      ? value
      : { type: value.type, base64: Buffer.from(await value.arrayBuffer()).toString('base64') },
  ])
  return Object.fromEntries(await Promise.all(fields))
}

/** Gives its address. An `img` sends no token, so that address is the secret. */
export function keepPicture(db: Db, file: Picture): string {
  return MEDIA_PATH + db(pictures).add({ ...file, id: newSecret() }).id
}

export function dropPicture(db: Db, address: string | null): void {
  if (address) db(pictures).remove(address.slice(MEDIA_PATH.length))
}

export function servePicture(db: Db, address: string): Answer {
  const file = db(pictures).get(address.slice(MEDIA_PATH.length))
  return file
    ? { status: 200, type: file.type, body: Buffer.from(file.base64, 'base64') }
    : plain(404, '没有这张照片')
}
