import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Tone } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'

const CHANGED = '教师账号或电脑连接已更新，请重新打开本页'

export type Tell = (tone: Tone, text: string) => void

/** The teacher, school and computer that the box was opened for. It works for nobody else. */
export interface BoxScope {
  /** Names the stored lists. */
  readonly tag: string
  /** In a plain browser, where no teacher signs in. */
  readonly anonymous: boolean
  holds(): boolean
  /** Ask it before everything that a tap changes; when it is false, the teacher has been told. */
  ready(): boolean
  /** The work's result, as long as the scope still holds when it comes. */
  wait<T>(work: Promise<T>): Promise<T>
  /** Asks the app anew who the teacher is. For another one the page is loaded again. */
  confirm(): Promise<void>
  /** Runs the work and tells the teacher of its failure, unless the page is no longer theirs. */
  attempt(work: () => Promise<void>): Promise<void>
}

interface Deps {
  hub: Pick<MHub, 'formScope' | 'draftScope' | 'verifyNativeAccount' | 'accountReturnPending'>
  life: PageLife
  tell: Tell
}

export function createBoxScope({ page }: Pick<Env, 'page'>, { hub, life, tell }: Deps): BoxScope {
  const tag = life.binding.formScope
  const holds = () => {
    try {
      return life.holds() && hub.formScope() === tag
    } catch {
      return false
    }
  }
  return {
    tag,
    anonymous: tag === hub.draftScope(),
    holds,
    ready() {
      if (holds()) return true
      tell('warn', `${CHANGED}；输入和原记录仍保留`)
      return false
    },
    async wait(work) {
      const result = await life.wait(work)
      if (!holds()) throw new Error(`${CHANGED}；原记录仍保留`)
      return result
    },
    async confirm() {
      const asking = hub.verifyNativeAccount(true).catch((error: unknown) => {
        // A glance at another app breaks the question off, and the return check asks it again.
        if (!hub.accountReturnPending()) throw error
      })
      await life.wait(asking)
      if (hub.formScope() === tag) return
      page.reload()
      throw new Error(CHANGED)
    },
    async attempt(work) {
      try {
        await work()
      } catch (error) {
        if (!(error instanceof PageEnded)) tell('bad', errorText(error, '账号状态无法确认，请重开本页'))
      }
    },
  }
}
