import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { createMessages, type Message, type Say } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { FitnessLap } from './work/work.ts'

/** The box in which a result is given to its students. */
export interface AssignDialog {
  kind: 'assign'
  row: FitnessLap
  /** During a walk through all results that wait for a student: those that were skipped. */
  skipped?: readonly FitnessLap[] | undefined
}

export type PageDialog = (AssignDialog | { kind: 'review' }) & { error?: string }

/** How the page talks to the teacher. */
export interface Voice {
  readonly message: ReadonlySignal<Message | undefined>
  readonly dialog: Signal<PageDialog | undefined>
  say: Say
  hush(): void
  /** Says why something was not done, in the open dialog if there is one. Gives false, for the caller to return. */
  refuse(text: string): false
  /** Says in passing that something was done. */
  flash(text: string): void
  /** False also when the page has ended meanwhile. Look at the state again afterwards. */
  confirm(question: string, yes: { label: string; hint?: string; tone?: 'bad' }): Promise<boolean>
  /** The chosen action's `k`; nothing when the teacher chose none, or the page has ended. */
  choose: MHub['sheet']
}

const REFUSAL_MS = 2200
const READING_MS_A_CHARACTER = 150
const FLASH_MS = 1800

export function createVoice(
  { clock }: Pick<Env, 'clock'>,
  { hub, life }: { hub: Pick<MHub, 'sheet'>; life: Pick<PageLife, 'wait'> },
): Voice {
  const { message, say, hush } = createMessages(clock)
  const dialog = signal<PageDialog | undefined>(undefined)
  const choose: Voice['choose'] = (title, actions) =>
    life.wait(hub.sheet(title, actions)).catch(() => undefined)
  return {
    message,
    dialog,
    say,
    hush,
    choose,
    refuse(text) {
      const open = dialog.peek()
      if (open) dialog.value = { ...open, error: text }
      else say('bad', text, { ms: Math.max(REFUSAL_MS, text.length * READING_MS_A_CHARACTER) })
      return false
    },
    flash: (text) => say('ok', text, { ms: FLASH_MS }),
    confirm: async (question, yes) => (await choose(question, [{ k: 'yes', ...yes }])) === 'yes',
  }
}
