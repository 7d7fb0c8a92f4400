const HEAD = /^data:image\/(?:jpeg|png|webp);base64,/i
const BODY = /^[A-Za-z0-9+/]+={0,2}$/

/**
 * Whether a value from outside is a photo that may be shown: a JPEG, PNG or WebP that carries its own bytes.
 * Anything else could make the phone fetch an address, or run a drawing's script.
 */
export function isPhoto(value: unknown, longest = Number.POSITIVE_INFINITY): value is string {
  if (typeof value !== 'string' || value.length > longest) return false
  const head = HEAD.exec(value)?.[0]
  if (!head) return false
  const body = value.slice(head.length)
  return body.length % 4 === 0 && BODY.test(body)
}
