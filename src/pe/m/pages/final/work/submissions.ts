import type { ReadonlySignal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { randomText } from '../../../../../kit/text/random-text.ts'
import type { HubConfig, SubmitResult } from '../../../hub/records.ts'
import type { ClassRoster } from '../../../recording/class/roster.ts'
import type { Say } from '../../../recording/messages.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { PE_TEST_TASK_CLIENT } from '../../../score-entry/test-task/client.tsx'
import { openTasks, type TestTask } from '../../../score-entry/test-task/rules.ts'
import type { Sending, Unsent } from '../../../score-page/sending.ts'
import type { Book, Chosen } from './book.ts'
import {
  rowKey,
  type Sheet,
  type Submission,
  type TermEndScoreRow,
  unnumbered,
  withGiven,
  withPending,
} from './sheet.ts'
import type { Voids } from './voids.ts'

/** Results on their way from their sheet into the outbox. */
export interface Submissions {
  /** Why some could not leave their sheet; empty while nothing holds them up. */
  readonly stuck: ReadonlySignal<string>
  /** The open sheet with these rows pending, and numbered records for all that had none. Keep it, then `send`. */
  numbered(sheet: Sheet, rows?: readonly TermEndScoreRow[]): Sheet
  /** Hands over what the open sheet holds, and what earlier ones still do. True when nothing stayed behind. */
  send(): Promise<boolean>
  /** The same with other sheets besides, whose pending rows get their record now where they have none. */
  sendSheets(ids: readonly string[]): Promise<boolean>
  /** Resolves when nothing is being handed over any more. */
  idle(): Promise<unknown>
}

interface Deps {
  env: Pick<Env, 'clock' | 'random'>
  config: HubConfig
  roster: ClassRoster
  task: TestTask | undefined
  book: Book
  handOver: Pick<HandOver, 'number' | 'has'>
  isBooked(qid: string): boolean
  sending: Sending
  /** Their requests go before any result that is saved from now on. */
  voids: Pick<Voids, 'unsent' | 'isUnderWay'>
  say: Say
}

const SAID_MS = 3200

export function createSubmissions(deps: Deps): Submissions {
  const { env, config, roster, task, book, handOver, isBooked, sending, voids, say } = deps
  const tasks = openTasks(config)
  const owing = new Set<string>()
  let lastRun = Promise.resolve(true)

  /** A record waits for every earlier one of its students: whoever has one on its way holds up nobody else. */
  function numberFor(chosen: Chosen, sheet: Sheet): Sheet {
    const rows = unnumbered(sheet)
    const sheets = rows.length > 1 ? book.sheetsOf(chosen) : []
    const waiting = rows.filter((row) => hasOpenRecord(rowKey(row), sheets))
    const others = rows.filter((row) => !waiting.includes(row))
    const parts = [others, ...waiting.map((row) => [row])].filter(({ length }) => length > 0)
    return { ...sheet, unsent: [...sheet.unsent, ...parts.map((part) => recordOf(chosen, sheet.date, part))] }
  }

  /** An earlier result or void of the student is not booked yet, or never will be. */
  function hasOpenRecord(key: string, sheets: readonly Sheet[]): boolean {
    const isOpen = (qid: string) => handOver.has({ qid }) && !isBooked(qid)
    return (
      voids.isUnderWay(key) ||
      sheets.some(
        ({ unsent, carriers }) =>
          unsent.some(({ payload }) => payload.rows.some((row) => rowKey(row) === key)) ||
          isOpen(carriers.get(key)?.qid ?? ''),
      )
    )
  }

  function recordOf({ exam, item }: Chosen, date: string, rows: readonly TermEndScoreRow[]): Submission {
    const payload = PE_TEST_TASK_CLIENT.decorate(task, {
      className: roster.className,
      classId: roster.classId,
      date,
      sid: env.clock.now().toString(36) + randomText(env, 5),
      batchId: exam.id,
      batchName: exam.name,
      itemName: item.name,
      unit: item.unit,
      rows,
    })
    return { ...handOver.number(), payload }
  }

  /** What was recorded under other rules of a task waits for the teacher. */
  const mayGo = ({ taskRevision, taskRuleFingerprint }: Sheet) =>
    taskRevision === null ||
    tasks.some((one) => one.revision === taskRevision && one.ruleFingerprint === taskRuleFingerprint)

  function unsentAt(id: string): Unsent[] {
    const sheet = book.at(id).now.peek()
    const records = mayGo(sheet) ? sheet.unsent : []
    if (records.length === 0) owing.delete(id)
    return records.map((record) => {
      const { className, itemName, batchId, rows } = record.payload
      return {
        type: 'final',
        record,
        meta: { cls: className, n: rows.length, label: `${itemName} ${rows.length} 人` },
        chain: batchId,
        given(reply) {
          const kept = book.at(id)
          if (!kept.change(withGiven(kept.now.peek(), record))) throw new Error(kept.trouble.peek())
          if (id === book.opened.peek().id) tell(reply)
        },
      }
    })
  }

  function tell({ queued }: SubmitResult): void {
    if (queued) say('warn', '已存手机里，正在自动回传，可继续下一位', { ms: SAID_MS })
    else say('ok', '电脑已接收成绩，可回电脑端按当前标准重判', { ms: SAID_MS })
  }

  function sendSheets(ids: readonly string[]): Promise<boolean> {
    for (const id of ids) {
      const kept = book.at(id)
      const sheet = kept.now.peek()
      const chosen = unnumbered(sheet).length > 0 && mayGo(sheet) && book.chosenAt(id)
      if (chosen) kept.change(numberFor(chosen, sheet))
      owing.add(id)
    }
    lastRun = sending.send(() => [...voids.unsent(), ...[...owing].flatMap(unsentAt)])
    return lastRun
  }

  return {
    stuck: sending.stuck,
    numbered: (sheet, rows = []) => numberFor(book.opened.peek(), withPending(sheet, rows)),
    send: () => sendSheets([book.opened.peek().id]),
    sendSheets,
    idle: () => lastRun,
  }
}
