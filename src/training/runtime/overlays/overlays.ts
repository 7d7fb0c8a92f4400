import { type ReadonlySignal, signal } from '@preact/signals'
import type { Clock, Stop } from '../../../kit/env/env.ts'
import type { SheetAction } from '../../../kit/ui/layers/sheet.tsx'

export interface Toast {
  text: string
  icon?: 'success' | undefined
}

export interface Confirmation {
  title: string
  content: string
  /** The buttons' words: 确定 and 取消 unless given. */
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  /** Confirming takes something away for good. */
  bad?: boolean
}

export interface Choice<Key extends string = string> {
  title: string
  actions: readonly (SheetAction & { key: Key })[]
}

export type Question =
  | (Confirmation & { kind: 'confirmation'; answer(yes: boolean): void })
  | (Choice & { kind: 'choice'; answer(key: string | undefined): void })

/** What lies over every page. `OverlayHost` draws it. */
export interface Overlays {
  /** Takes the place of the one before. */
  toast(text: string, icon?: 'success'): void
  confirm(confirmation: Confirmation): Promise<boolean>
  /** The key of the chosen action; none when the sheet was closed. */
  actionSheet<Key extends string>(choice: Choice<Key>): Promise<Key | undefined>
  /** Blocks the screen under these words for as long as the work takes. */
  loading<T>(text: string, work: Promise<T>): Promise<T>
  /** Answers every open question with no: the pages that asked are gone. */
  dismiss(): void
  readonly shown: {
    readonly toast: ReadonlySignal<Toast | undefined>
    /** The first one is asked; the others wait for their turn. */
    readonly questions: ReadonlySignal<readonly Question[]>
    readonly masks: ReadonlySignal<readonly { text: string }[]>
  }
}

/** Long enough to read it at arm's length. */
const toastMs = (text: string) => Math.min(6000, 1500 + text.length * 120)

export function createOverlays(clock: Pick<Clock, 'after'>): Overlays {
  const toast = signal<Toast>()
  const questions = signal<readonly Question[]>([])
  const masks = signal<readonly { text: string }[]>([])
  let stopToast: Stop | undefined

  function ask<Answer>(make: (answer: (given: Answer) => void) => Question): Promise<Answer> {
    return new Promise((resolve) => {
      const question = make((given) => {
        questions.value = questions.peek().filter((other) => other !== question)
        resolve(given)
      })
      questions.value = [...questions.peek(), question]
    })
  }

  return {
    toast(text, icon) {
      stopToast?.()
      toast.value = { text, icon }
      stopToast = clock.after(toastMs(text), () => {
        toast.value = undefined
      })
    },
    confirm: (confirmation) => ask<boolean>((answer) => ({ ...confirmation, kind: 'confirmation', answer })),
    async actionSheet(choice) {
      const picked = await ask<string | undefined>((answer) => ({ ...choice, kind: 'choice', answer }))
      return choice.actions.find(({ key }) => key === picked)?.key
    },
    loading(text, work) {
      const mask = { text }
      masks.value = [...masks.peek(), mask]
      return work.finally(() => {
        masks.value = masks.peek().filter((other) => other !== mask)
      })
    },
    dismiss() {
      for (const question of questions.peek()) {
        if (question.kind === 'choice') question.answer(undefined)
        else question.answer(false)
      }
    },
    shown: { toast, questions, masks },
  }
}
