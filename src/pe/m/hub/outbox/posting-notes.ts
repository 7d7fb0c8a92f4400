import type { Env } from '../../../../kit/env/env.ts'

/** Numbers of records whose post has begun and whose outcome is not yet known. */
export const POSTING_KEY = 'pe-m-queue-posting.v1'

export interface PostingNotes {
  /** Written before the first byte leaves: after a lost reply nobody else knows that the computer may have it. */
  begin(qids: readonly string[]): void
  has(qid: string): boolean
}

/** `open` tells which numbers still matter; the others are forgotten with the next note. */
export function createPostingNotes(
  { local }: Pick<Env, 'local'>,
  open: (qid: string) => boolean,
): PostingNotes {
  const read = (): string[] => {
    try {
      const qids: unknown = JSON.parse(local.get(POSTING_KEY) ?? '[]')
      return Array.isArray(qids) ? qids : []
    } catch {
      return []
    }
  }
  return {
    begin(qids) {
      const before = read()
      const now = [...new Set([...before.filter(open), ...qids])]
      if (now.length !== before.length || now.some((qid, at) => qid !== before[at])) {
        local.set(POSTING_KEY, JSON.stringify(now))
      }
    },
    has: (qid) => read().includes(qid),
  }
}
