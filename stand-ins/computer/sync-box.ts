/*
 * Encrypts the classes and students as one JSON text and remembers the last result. The returned
 * function serialises the school at each call, because its data may change in place, and seals
 * again only when that text differs.
 */
import { createCipheriv, randomBytes } from 'node:crypto'
import type { School } from './school/school.ts'

export interface SyncBoxReply {
  ok: true
  box: { alg: string; iv: string; data: string }
  entity: 'student'
  at: number
}

/** Seals the roster for the teacher's other computers; the same box is handed out until the roster changes. */
export function createSyncBox(school: School, now: () => Date): () => SyncBoxReply {
  // The key lives as long as this box and is not part of the reply.
  const key = randomBytes(32)
  let sealed: { content: string; reply: SyncBoxReply } | undefined

  const seal = (content: string): SyncBoxReply => {
    // GCM must not use an IV twice with one key, so each sealing draws a new one.
    const iv = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', key, iv)
    // The tag exists only after `final()`, and it forms the last 16 bytes of `data`.
    const data = Buffer.concat([cipher.update(content), cipher.final(), cipher.getAuthTag()])
    return {
      ok: true,
      box: { alg: 'AES-256-GCM', iv: iv.toString('base64'), data: data.toString('base64') },
      entity: 'student',
      at: now().getTime(),
    }
  }

  return () => {
    const content = JSON.stringify([school.classes, school.students])
    if (sealed?.content !== content) sealed = { content, reply: seal(content) }
    return sealed.reply
  }
}
