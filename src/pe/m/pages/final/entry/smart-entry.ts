/*
 * Prepares the options with which the text-entry dialog checks a batch of results and saves it
 * through the session. Readiness is tested when the options are made and again on applying,
 * because work may begin while the dialog is open. Each value gets a verdict first; the accepted
 * ones become score rows, go to the phone's sheet, and are then awaited on their way to the
 * computer.
 */
import type { ScoreVerdict } from '../../../score-entry/text/check.ts'
import type { SmartEntryOptions } from '../../../score-entry/text/options.ts'
import type { SmartEntryPerson } from '../../../score-entry/text/parse.ts'
import { unitLabel } from '../../../score-entry/text/value.ts'
import type { FinalSession } from '../session.ts'
import { type ExamItem, isDirect, isGraded } from '../work/exams.ts'
import type { Pupil } from '../work/pupils.ts'
import { scoreRow } from '../work/sheet.ts'
import { exceeded, previewScore, readResult } from './results.ts'

type Options = SmartEntryOptions<SmartEntryPerson & { pupil: Pupil }>

/**
 * What the dialog for dictated or pasted results needs. Only first results: a correction is made by hand. Nothing while
 * other work is under way: the teacher is told so.
 */
export function smartEntryOptions(session: FinalSession): Options | undefined {
  const { book, entry, roster, standings, submissions, say } = session
  const warn = (text: string) => say('bad', text)
  const { exam, item } = book.opened.peek()
  const isReady = () => {
    const { pending, laps } = book.sheet.peek()
    const isBusy = pending.length + laps.length > 0 || entry.hasUnsavedInput() || session.isTiming()
    return !isBusy && session.mayRecord()
  }
  // Returns without a message of its own; the warning below covers graded items and unfinished
  // work.
  if (!session.mayRecord()) return undefined
  if (isGraded(item) || !isReady()) {
    warn(isGraded(item) ? '等第项目请使用原来的等第选项' : '请先处理当前输入、计时或待提交成绩，再整理新成绩')
    return undefined
  }

  // A list that is left open over night stays of its day, as a typed result does.
  const { date } = book.sheet.peek()
  const unit = item.unit || (isDirect(item) ? '分' : '')
  // Undefined means no result yet. A pupil with a row gives its raw text, and one known only from
  // the computer gives a fixed label.
  const existing = ({ key }: Pupil) => {
    const standing = standings.peek().get(key)
    return standing && (standing.row?.raw ?? '电脑成绩')
  }
  return {
    mobileClass: { name: roster.className, id: roster.classId },
    title: `${roster.className} · ${exam.name} · ${item.name}`,
    unit,
    note: '按原流程保存到手机并回传电脑。',
    warn,
    // The string changes when another sheet is opened, and becomes false once the session is
    // stopped. The date in it is the one captured above.
    scope: () => !session.stopped.peek() && JSON.stringify([book.opened.peek().id, date]),
    roster: () =>
      session.pupils.peek().map((pupil) => ({
        key: pupil.uid,
        name: pupil.name,
        number: pupil.number,
        pupil,
        blocked: pupil.uid && pupil.certain ? '' : '请先核对学生编号',
        existing: existing(pupil),
      })),
    validate: (value, { pupil }) => verdictOn(item, pupil, value, unit),
    apply(selected) {
      if (!isReady()) throw new Error('还有原登记需要处理，请先核对。')
      const rows = selected.map(({ person, value }) => scoreRow(person.pupil, value))
      if (!entry.saveRows(rows, { ...book.sheet.peek(), date }))
        throw new Error('手机草稿未保存，请检查存储空间后重试。')
      // The rows are already saved on the phone here, so a rejection means trouble with sending,
      // not lost results; applying the same batch again would register them twice.
      return submissions.idle().then(() => {
        if (submissions.stuck.peek()) throw new Error('请核对原草稿和回传状态，勿重复登记。')
      })
    },
  }
}

/** What is unusual needs the question that single entry asks. */
function verdictOn(item: ExamItem, { sex }: Pupil, value: string, unit: string): ScoreVerdict {
  const result = readResult(item, value)
  if (result === undefined) return { issue: '成绩格式不对，请核对数字和单位' }
  if (result < 0) return { issue: '成绩小于 0。如确为负数，请在单人录入页确认保存' }
  // For a direct item with full marks of 100, 105 gives most = 100 and is refused here; 100 itself
  // passes.
  const most = exceeded(item, result)
  if (most !== undefined) return { issue: `超过满分 ${most}。如确需保留，请在单人录入页确认保存` }
  const { table, maxScore } = item.rules
  const score = table ? previewScore(item, sex, result) : undefined
  if (score === undefined) return { preview: `原始成绩 ${value}${unitLabel(unit)}` }
  return { preview: `${score} 分${maxScore === null ? '' : ` / 满分 ${maxScore}`}` }
}
