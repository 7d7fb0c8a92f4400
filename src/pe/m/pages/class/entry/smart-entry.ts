/*
 * Opens smart entry for the current item and saves the chosen lines through the same entry object
 * that holds the typed text. Item, unit and date are fixed on opening, whereas standings, drafts
 * and the right to record are read afresh whenever a callback asks. This is why readiness is
 * checked before opening and again ahead of each saved line.
 */
import { openSmartEntry } from '../../../score-entry/text/open.ts'
import { lessonLabel } from '../../../shell/lessons/resolution.ts'
import type { ClassTestSession } from '../session.ts'
import type { Pupil } from '../test/class-test.ts'
import { isLongRun } from '../test/items.ts'
import { readResult, resultFault } from './results.ts'

const CHANGED = '名单、草稿或本节课已有变化，请先核对。'

/** Lets the teacher dictate or paste results of several students. Only first scores: a correction is made by hand. */
export function enterSmartly(session: ClassTestSession): void {
  const { place, pupils, lesson, entry, heat, say } = session
  const { className, classId, peClassId } = place
  const warn = (text: string) => say('warn', text)
  // Typed text, measured laps or an open stopwatch each count as unfinished work that must be
  // settled first.
  const isReady = () =>
    session.mayRecord() &&
    !session.stopwatchOpen() &&
    heat.laps.peek().length === 0 &&
    entry.text.peek() === ''
  if (!isReady()) {
    if (!session.blocked.peek()) warn('请先确认名单、处理当前输入或计时，再登记新成绩')
    return
  }

  const item = session.item.peek()
  const { date } = session.test.peek()
  const longRun = isLongRun(item.preset)
  // Gives the reason a student cannot be chosen; empty text means that nothing stands in the way.
  // A standing without a shown score has to be dealt with by hand first.
  const blockedFor = ({ uid, certain }: Pupil) => {
    if (!certain) return '名册待核对'
    if (session.test.peek().inputs[uid]) return '还有手填草稿'
    const standing = session.standings.peek().get(uid)
    return standing && standing.shown === undefined ? '请先处理原记录' : ''
  }
  void openSmartEntry({
    mobileClass: { name: className, id: classId },
    title: `${lessonLabel(lesson) || `${className} · ${date}`} · ${item.name}`,
    unit: longRun ? '分:秒' : item.preset.unit,
    note: longRun ? '裸数字按秒登记。' : '逐人加入原登记队列。',
    warn,
    // False while recording is not allowed, otherwise a key that changes as soon as the session
    // moves to another item or test.
    scope: () =>
      session.mayRecord() &&
      JSON.stringify([session.item.peek().name, session.test.peek().sessionId, date, classId, peClassId]),
    roster: () =>
      pupils.map((pupil) => ({
        key: pupil.uid,
        name: pupil.name,
        number: pupil.number,
        pupil,
        existing: String(session.standings.peek().get(pupil.uid)?.shown ?? ''),
        blocked: blockedFor(pupil),
      })),
    validate: (value) =>
      readResult(value, item.preset) === undefined
        ? { issue: resultFault(item.preset) }
        : { preview: `${value} ${item.preset.unit}` },
    // Lines are saved one at a time. A throw ends the run at the first line that no longer fits,
    // while earlier ones stay saved and were already reported through accepted.
    apply(selected, accepted, stillHere) {
      for (const line of selected) {
        const { pupil } = line.person
        // Any standing counts here, even one without a shown score, so a record that appeared
        // since opening is not turned into a correction.
        const isNew = !session.standings.peek().has(pupil.uid)
        if (!stillHere() || !isReady() || !pupil.certain || !isNew) throw new Error(CHANGED)
        if (!entry.saveFor(pupil, line.value)) {
          throw new Error(session.message.peek()?.text ?? '请先核对原手机记录。')
        }
        accepted(line)
      }
    },
  })
}
