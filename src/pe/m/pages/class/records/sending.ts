import { errorText } from '../../../hub/hub-error.ts'
import type { HandOver } from '../../../recording/hand-over.ts'
import { PageEnded } from '../../../recording/page-life.ts'
import type { ReceiptChecks } from '../../../recording/receipt-checks.ts'
import type { PhoneHistory } from '../history/phone-history.ts'
import type { KeptTest } from '../test/book.ts'
import type { ClassScoreOperation, ClassTest, ClassTestRow } from '../test/class-test.ts'

/** As much of a test as its scores need to leave it. */
type Holder = Pick<KeptTest, 'now' | 'change' | 'trouble'>

export interface Sending {
  /**
   * Hands over everything that the test holds, each student's operations in their order. Gives the first trouble;
   * empty when all of it is in the outbox.
   */
  drain(kept: Holder): Promise<string>
}

interface Deps {
  handOver: HandOver
  checks: Pick<ReceiptChecks, 'sent'>
  history: Pick<PhoneHistory, 'add'>
}

export function createSending({ handOver, checks, history }: Deps): Sending {
  let line: Promise<unknown> = Promise.resolve()

  const give = async (kept: Holder, { student_uid: uid, name }: ClassTestRow, next: ClassScoreOperation) => {
    const { className, projectName } = next.payload
    const meta = { cls: className, n: 1, label: `${projectName} 1 人` }
    const reply = await handOver.give('classscore', next, { meta, localFirst: true })
    const marked = changeOperation(kept.now.peek(), next.qid, (operation) => ({ ...operation, queued: true }))
    if (!kept.change(marked)) throw new Error(kept.trouble.peek())
    history.add({ name, uid }, next, reply)
    checks.sent()
  }

  /** A student whose operation cannot be handed over holds up nobody else. */
  const drainNow = async (kept: Holder): Promise<string> => {
    const stuck = new Set<string>()
    let trouble = ''
    for (;;) {
      const row = kept.now.peek().rows.find((one) => !stuck.has(one.student_uid) && nextOf(one))
      const next = row && nextOf(row)
      if (!next) return trouble
      try {
        await give(kept, row, next)
      } catch (error) {
        if (error instanceof PageEnded) return ''
        stuck.add(row.student_uid)
        trouble ||= errorText(error, '手机存储不可用')
      }
    }
  }

  return {
    drain(kept) {
      const drained = line.then(() => drainNow(kept))
      line = drained
      return drained
    },
  }
}

export function changeOperation(
  test: ClassTest,
  qid: string,
  change: (operation: ClassScoreOperation) => ClassScoreOperation,
): ClassTest {
  const rows = test.rows.map((row) =>
    row.operations.some((one) => one.qid === qid)
      ? { ...row, operations: row.operations.map((one) => (one.qid === qid ? change(one) : one)) }
      : row,
  )
  return { ...test, rows }
}

const nextOf = ({ operations }: ClassTestRow) => operations.find(({ queued }) => !queued)
