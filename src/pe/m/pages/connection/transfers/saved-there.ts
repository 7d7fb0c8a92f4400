import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { errorFlags } from '../../../hub/hub-error.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message, Messages } from '../messages.ts'
import type { Teacher } from '../teacher.ts'

const ASK_AGAIN_MS = 30_000

/** What the computer has saved of the records that lie before it. */
export interface SavedThere {
  /** What came of the teacher's own question. */
  readonly shown: ReadonlySignal<(Message & { busy?: true }) | undefined>
  /** The teacher asks. */
  ask(): Promise<void>
  /** The page asks by itself, where anything is open. Nothing but the lists shows what comes of it. */
  look(): Promise<void>
}

interface Deps {
  env: Pick<Env, 'clock' | 'page'>
  hub: Pick<MHub, 'refreshLocalTransferReceipts' | 'localTransferEntries' | 'connection'>
  teacher: Teacher
  messages: Messages
  insideApp(): boolean
  ask(question: string): Promise<boolean>
  /** Something that was transferred lies before this computer, and is not known as saved. */
  liesThere(): boolean
  /** No list is being looked through or sent: what the computer says would change it under the teacher's eyes. */
  free(): boolean
  repaint(): void
}

export function createSavedThere(deps: Deps): SavedThere {
  const { env, hub, teacher, messages, insideApp, liesThere, free } = deps
  const shown = signal<Message & { busy?: true }>()
  let looking = false
  let lookAgain = false

  const mayLook = () =>
    insideApp() && env.page.visible() && hub.connection().mode === 'connected' && free() && !shown.value?.busy

  const look = async () => {
    if (looking) {
      lookAgain = true
      return
    }
    looking = true
    try {
      if (mayLook() && (liesThere() || hub.localTransferEntries().length > 0)) {
        const saved = await hub.refreshLocalTransferReceipts({ whileFree: mayLook })
        // An earlier answer to the teacher is out of date.
        if (saved.length > 0 && !shown.value?.busy) shown.value = undefined
      }
    } catch {
      // The page asks again, and the teacher can.
    }
    looking = false
    if (!lookAgain) return
    lookAgain = false
    await look()
  }

  env.clock.every(ASK_AGAIN_MS, () => {
    if (!looking && liesThere()) void look()
  })

  return {
    shown,
    look,
    async ask() {
      if (shown.value?.busy) return
      if (!(await deps.ask('要查看的是现在连着的这台电脑吗？（就是刚才接收这些记录的电脑）'))) {
        shown.value = { text: '请先连上接收这些记录的电脑再查看' }
        return
      }
      shown.value = { text: '正在查看电脑逐条保存结果…', busy: true }
      // What is saved takes the whole card away: the word on it stands elsewhere.
      const tellSaved = (count = 0) => {
        if (count > 0) messages.ok(`电脑已保存 ${count} 条，手机记录保留；其他记录仍待发送。`)
        return count > 0
      }
      try {
        const saved = await teacher.unbroken(() =>
          hub.refreshLocalTransferReceipts({ teacherConfirmed: true }),
        )
        shown.value = tellSaved(saved.length)
          ? undefined
          : { text: '电脑尚未确认保存这些记录；请到这台电脑逐项查看，手机记录仍保留。' }
      } catch (error) {
        tellSaved(errorFlags(error).receipts?.length)
        shown.value = { text: errorText(error, '核对未完成，手机原件仍保留'), tone: 'bad' }
      }
      deps.repaint()
    },
  }
}
