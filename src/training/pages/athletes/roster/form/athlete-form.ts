import { signal } from '@preact/signals'
import { failureText } from '../../../../../kit/text/failure-text.ts'
import type { Overlays } from '../../../../runtime/overlays/overlays.ts'
import type { Sitting } from '../sitting.ts'
import { type AthleteFields, EMPTY_FIELDS } from './rules.ts'

/** A first result in one more item, beside that of the main event. */
export interface ExtraScore {
  key: string
  text: string
}

export interface Typed extends AthleteFields {
  extras: readonly ExtraScore[]
  /** An item that was chosen and has no value yet. */
  pending: string | undefined
}

export type AthleteForm = ReturnType<typeof createAthleteForm>

const MOST_EXTRAS = 2
const TOAST_LENGTH = 40

export const NO_EXTRAS = { extras: [], pending: undefined }

/** Every edit makes a new `typed`: a save sees by that whether the coach has gone on typing. */
export function createAthleteForm(overlays: Pick<Overlays, 'toast'>) {
  const typed = signal<Typed>({ ...EMPTY_FIELDS, ...NO_EXTRAS })

  function edit(change: Partial<Typed>): void {
    typed.value = { ...typed.peek(), ...change }
  }

  const hasRow = (key: string) => typed.peek().extras.some((extra) => extra.key === key)

  function dropItem(key: string): void {
    if (hasRow(key)) edit({ extras: typed.peek().extras.filter((extra) => extra.key !== key) })
    else edit({ pending: undefined })
  }

  function typeExtra(key: string, text: string): void {
    const { extras } = typed.peek()
    if (hasRow(key)) edit({ extras: extras.map((extra) => (extra.key === key ? { key, text } : extra)) })
    else if (extras.length < MOST_EXTRAS) edit({ extras: [...extras, { key, text }], pending: undefined })
    else {
      overlays.toast('最多再填 2 项（共 3 项）')
      // Drawn again, the field loses what was refused.
      edit({ pending: key })
    }
  }

  return {
    typed,
    edit,
    chooseEvent: (event: string) => edit({ event, ...NO_EXTRAS }),
    toggleItem: (key: string) => (hasRow(key) ? dropItem(key) : edit({ pending: key })),
    dropItem,
    typeExtra,
    reportFailure({ error }: Sitting, failure: Error) {
      const message = failureText(failure, '保存失败')
      error.value = `${message}；输入已保留`
      overlays.toast(message.slice(0, TOAST_LENGTH))
    },
  }
}
