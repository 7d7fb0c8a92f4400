/*
 * Lists the operations of a test that are not queued yet as items to hand over, each able to mark
 * its own operation once it is taken.
 */
import type { Unsent } from '../../../score-page/sending.ts'
import type { PhoneHistory } from '../history/phone-history.ts'
import type { KeptTest } from '../test/book.ts'
import type { ClassScoreOperation, ClassTest } from '../test/class-test.ts'

/** What a test still has to hand over, each student's operations in their order. */
export function unsentOf(
  kept: Pick<KeptTest, 'now' | 'change' | 'trouble'>,
  history?: Pick<PhoneHistory, 'add'>,
): Unsent[] {
  return kept.now.peek().rows.flatMap(({ student_uid: uid, name, operations }) =>
    operations
      .filter(({ queued }) => !queued)
      .map((record) => ({
        type: 'classscore',
        record,
        meta: { cls: record.payload.className, n: 1, label: `${record.payload.projectName} 1 人` },
        chain: uid,
        // Reads the test anew, so changes made since the list was built survive. If the mark can't
        // be kept, this throws before the history gets its entry.
        given(reply) {
          const marked = changeOperation(kept.now.peek(), record.qid, (one) => ({ ...one, queued: true }))
          if (!kept.change(marked)) throw new Error(kept.trouble.peek())
          history?.add({ name, uid }, record, reply)
        },
      })),
  )
}

export function changeOperation(
  test: ClassTest,
  qid: string,
  change: (operation: ClassScoreOperation) => ClassScoreOperation,
): ClassTest {
  // With rows A [a1, a2] and B [b1], changing a2 copies row A and a2, while a1 and row B stay the
  // same objects. An unknown qid alters no operation.
  const rows = test.rows.map((row) =>
    row.operations.some((one) => one.qid === qid)
      ? { ...row, operations: row.operations.map((one) => (one.qid === qid ? change(one) : one)) }
      : row,
  )
  return { ...test, rows }
}
