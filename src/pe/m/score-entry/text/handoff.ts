import type { Env } from '../../../../kit/env/env.ts'
import type { Fields } from '../../../../kit/plain-data.ts'

const KEY = 'pe-m-score-review.v1'
const LIFE_MS = 180_000

type HandoffEnv = Pick<Env, 'session' | 'clock' | 'page'>

/** A class as two pages agree on it. */
export interface HandoffClass {
  id?: string | undefined
  name?: string | undefined
}

/** Text with scores that waits in this tab for the page where it is reviewed. */
interface ScoreReviewHandoff {
  path: string
  at: number
  owner: string
  id: string
  name: string
  text: string
}

export interface ScoreHandoff {
  /** Leaves the text for the page at `target`, in place of any earlier one; throws when it cannot. */
  sendToPage(target: string, cls: HandoffClass | null | undefined, text: string): void
  /** The text that waits for this page and class, once. `elsewhere`: it waits for another class. */
  take(cls: HandoffClass): { text: string; elsewhere: boolean }
}

/** `binding` tells teacher, school and computer; it throws while they are not known. */
export function createHandoff({ session, clock, page }: HandoffEnv, binding: () => unknown): ScoreHandoff {
  function find(cls: HandoffClass): { text: string; elsewhere: boolean } {
    const waiting = readHandoff(session.get(KEY))
    if (!waiting || !isFresh(waiting, clock.now()) || waiting.owner !== JSON.stringify(binding())) {
      session.remove(KEY)
      return { text: '', elsewhere: false }
    }
    // It stays for the rest of its time: the teacher can still go to that page, or back to that class.
    if (waiting.path !== page.address().pathname) return { text: '', elsewhere: false }
    if (!cls.id || cls.id !== waiting.id || cls.name !== waiting.name) return { text: '', elsewhere: true }
    session.remove(KEY)
    return { text: waiting.text, elsewhere: false }
  }

  return {
    sendToPage(target, cls, text) {
      if (!cls?.id) throw new Error('班级编号待核对。请在录分页选择班级，再手动粘贴成绩。')
      const handoff: ScoreReviewHandoff = {
        path: new URL(target, page.address()).pathname,
        at: clock.now(),
        owner: JSON.stringify(binding()),
        id: cls.id,
        name: cls.name ?? '',
        text,
      }
      session.set(KEY, JSON.stringify(handoff))
    },
    take(cls) {
      try {
        return find(cls)
      } catch {
        return { text: '', elsewhere: false }
      }
    },
  }
}

/** The pages whose dialog takes over text. */
const REVIEWS = /\/(?:class|fitness|final|entrance)\.html$/

/**
 * For the start of a page: where such text is taken over, drops what is too old, now and when its time is up. Until then
 * it waits for its page, wherever the teacher has to go first.
 */
export function tidyHandoff({ session, clock, page }: HandoffEnv): void {
  if (!REVIEWS.test(page.address().pathname)) return
  const waiting = readHandoff(session.get(KEY))
  if (!waiting || !isFresh(waiting, clock.now())) {
    session.remove(KEY)
    return
  }
  clock.after(waiting.at + LIFE_MS - clock.now(), () => {
    const still = readHandoff(session.get(KEY))
    if (still && !isFresh(still, clock.now())) session.remove(KEY)
  })
}

function isFresh({ at }: ScoreReviewHandoff, now: number): boolean {
  return now >= at && now - at < LIFE_MS
}

function readHandoff(text: string | null): ScoreReviewHandoff | undefined {
  let value: unknown
  try {
    value = JSON.parse(text ?? 'null')
  } catch {
    return undefined
  }
  if (typeof value !== 'object' || value === null) return undefined
  const { path, at, owner, id, name, text: review } = value as Fields
  const readable =
    typeof path === 'string' &&
    typeof at === 'number' &&
    typeof owner === 'string' &&
    typeof id === 'string' &&
    typeof name === 'string' &&
    typeof review === 'string'
  return readable ? { path, at, owner, id, name, text: review } : undefined
}
