/*
 * Builds the function that opens a student's menu and carries out the answer. Looking at records
 * opens another page, a retest goes to the entry or is noted in the draft, and a deletion is first
 * stored in the draft's `outgoing` and then sent. The checks before a deletion compare the sending
 * marks, the hub's list and the draft. Signals are read with `peek`, since all this runs from taps
 * and not while rendering.
 */
import { fitnessVoid } from '../../../hub/outbox/scores/voids.ts'
import { studentUid } from '../../../recording/class/roster.ts'
import { isWaiting } from '../../../recording/sending/receipts.ts'
import { pageLink } from '../../../score-entry/page-link.ts'
import type { Desk } from '../desk.ts'
import type { Pupil } from '../opening/pupils.ts'
import type { Entry } from '../single/entry.ts'
import type { ItemWork } from '../work/item.ts'
import { NOT_KEPT } from '../work/sheet.ts'
import type { Outgoing } from '../work/work.ts'

/** Asks what else is to be done for a student: look at the records, test again, or delete the result. */
export type StudentMenu = (pupil: Pupil) => Promise<void>

/**
 * Doubled to 8000 when the message also tells of a cancelled retest and so has two sentences.
 */
const RETEST_SAID_MS = 4000

export function createStudentMenu(
  desk: Desk,
  { sheet, standing, commits }: ItemWork,
  entry: Entry,
): StudentMenu {
  const { env, hub, test, timingMode, say } = desk
  const { className, classId } = test.roster
  const tell = (text: string) => hub.snack(text, { label: '知道了' })

  function showRecords(pupil: Pupil): void {
    const uid = String(pupil.student_uid || pupil['uid'] || '')
    if (uid) env.page.open(pageLink('student', { uid, c: className, cid: classId, t: hub.navigationToken() }))
    else hub.snack('这位学生还没有身份编号，无法打开记录')
  }

  async function startRetest(pupil: Pupil): Promise<void> {
    if (!timingMode.peek()) return void (await entry.pick(pupil, true))
    // Read ahead of `passRetest`, because the message below speaks of the student who held the
    // retest until then. If A has no new row when B takes over, A's cancellation is told first; if
    // A has one, only B is mentioned.
    const before = sheet.pupil(sheet.work.peek().retestKey)
    if (!(await commits.passRetest(pupil))) return
    const isOver = before && !sheet.rows.peek().some(({ retestOf }) => retestOf === before.key)
    const over = isOver ? `${before.label}还没有新成绩，补测已取消。` : ''
    say('warn', `${over}正在给${pupil.label}补测：点一条成绩记给他，提交时确认`, {
      ms: over ? 2 * RETEST_SAID_MS : RETEST_SAID_MS,
    })
  }

  /** A mark outlasts its record: only of a recent one is it certain that the computer has still to book it. */
  const isOnItsWay = ({ key }: Pupil) => {
    const sent = standing.sent.peek().get(key)
    return sent?.recent === true && (sent.verdict === 'local' || isWaiting(sent.verdict))
  }

  // Either source is enough: a 'committed' mark, looked up by key, or the hub's list for this
  // batch, compared by student uid.
  const isBooked = (pupil: Pupil) =>
    standing.sent.peek().get(pupil.key)?.verdict === 'committed' ||
    hub.submittedFitnessStudents(sheet.batch.id).some(({ student_uid }) => student_uid === studentUid(pupil))

  // A deletion counts from the moment it stands in `outgoing`, before any mark of it exists.
  const isBeingDeleted = ({ key }: Pupil) =>
    sheet.marks.deletions.peek().has(key) || sheet.work.peek().outgoing.some(({ deletes }) => deletes === key)

  function deletionOf(pupil: Pupil): Outgoing {
    // The one number is used twice, in the payload and in the outgoing entry, so both carry the
    // same qid.
    const number = desk.number()
    const mark = { name: pupil.name, student_uid: studentUid(pupil), class_text: className }
    const context = { batchId: sheet.batch.id, className, project: sheet.project.name }
    return {
      ...number,
      payload: fitnessVoid([mark], context, number.qid),
      meta: { cls: className, n: 0, label: `删除${sheet.project.name}成绩` },
      marksKey: sheet.marksKey,
      results: {},
      replaces: {},
      deletes: pupil.key,
    }
  }

  async function deleteResult(pupil: Pupil): Promise<void> {
    // The order of these checks decides which reason is given. A result on its way is tested
    // before a missing one, or its student would be told that there is nothing to delete.
    if (sheet.batch.unavailable) return tell(sheet.closed())
    if (isBeingDeleted(pupil)) return tell('已提交删除，电脑确认后不再计入')
    if (isOnItsWay(pupil)) return tell('成绩还没存到电脑，存好后才能删除')
    if (!isBooked(pupil)) return tell(`${pupil.label} 在本批次还没有电脑已接收的成绩，不用删除`)
    const question = `删除 ${pupil.label} 这条体测成绩？电脑同步删除，原件留痕可追溯。`
    // Asked again after the dialog, because the same deletion may have been stored while the
    // question was open.
    if (!(await desk.confirm(question, { label: '删除', tone: 'bad' })) || isBeingDeleted(pupil)) return
    const outgoing = [...sheet.work.peek().outgoing, deletionOf(pupil)]
    // Storing comes before sending: if the change is not kept, nothing is handed over. The closing
    // message waits until all of the draft has left.
    if (!sheet.change({ outgoing }, '删除未完成：请检查手机存储后重试')) return
    if (await desk.send(sheet.id)) tell(`已提交删除：${pupil.label}`)
  }

  return async (pupil) => {
    // Fixed before the menu opens, so the answer does what its label said even if the retest
    // changes meanwhile.
    const isRetested = timingMode.peek() && sheet.work.peek().retestKey === pupil.key
    const action = await desk.choose(`${pupil.label} · 可以做什么`, [
      { k: 'check', label: '看这位学生的记录' },
      { k: 'retest', label: isRetested ? '取消补测' : '给这位学生补测' },
      { k: 'delete', label: '删除这一条已提交成绩（电脑同步删除）', tone: 'bad' },
    ])
    if (action === 'check') showRecords(pupil)
    else if (action === 'delete') await deleteResult(pupil)
    else if (action === 'retest' && isRetested) sheet.change({ retestKey: '' }, NOT_KEPT)
    else if (action === 'retest') await startRetest(pupil)
  }
}
