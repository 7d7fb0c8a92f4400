import type { MHub } from '../hub/mhub-api.ts'
import type { Say } from '../recording/messages.ts'
import { PageEnded, type PageLife } from '../recording/page-life.ts'
import { PE_ENTRY_PICKER, type SwitchAnswer } from '../score-entry/controls/entry-picker.ts'

/** The question before another student is picked over a typed result. */
export interface StudentSwitch {
  /** The question is open: no key, save or second switch counts meanwhile. */
  asking(): boolean
  /** What becomes of the typed result. Nothing: the teacher stays, or the answer is about what is no more. */
  ask(typed: TypedResult): Promise<SwitchAnswer | undefined>
}

export interface TypedResult {
  /** False: nobody knows whose it is, and it can only be discarded. */
  owned: boolean
  /** It cannot be saved now: keeping it for its student is offered instead. */
  keepOnly?: boolean
}

interface Deps {
  hub: Pick<MHub, 'sheet'>
  life: Pick<PageLife, 'wait'>
  /** All that an answer rests on, as plain data: the student, the item, the typed text. Compared after the sheet. */
  situation(): unknown
  mayRecord(): boolean
  say: Say
}

export function createStudentSwitch({ hub, life, situation, mayRecord, say }: Deps): StudentSwitch {
  let asking = false
  return {
    asking: () => asking,
    async ask({ owned, keepOnly }) {
      if (asking) return undefined
      const before = JSON.stringify(situation())
      asking = true
      try {
        const answer = await life.wait(PE_ENTRY_PICKER.confirmStudentSwitch(hub.sheet, owned, keepOnly))
        return mayRecord() && JSON.stringify(situation()) === before ? answer : undefined
      } catch (error) {
        if (!(error instanceof PageEnded)) say('warn', '暂时无法换人，当前输入已保留')
        return undefined
      } finally {
        asking = false
      }
    },
  }
}
