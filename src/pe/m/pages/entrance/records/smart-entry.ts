/*
 * Opens a sheet where text is turned into results for the project chosen on the screen. The sheet
 * gets the class with each student's present state and a check that turns a typed value into a raw
 * result. Lines that pass come back through `apply`, which hands them to the session's recorder as
 * one batch. The project is read once at the start, and everything the sheet shows or checks
 * refers to that one.
 */
import { entryOf, textOf } from '../../../../../kit/plain-data.ts'
import { longRunProject } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { ScoreVerdict } from '../../../score-entry/text/check.ts'
import { openSmartEntry } from '../../../score-entry/text/open.ts'
import { linePreview } from '../entry/preview.ts'
import { checkResult } from '../entry/results.ts'
import type { EntranceSession } from '../session.ts'
import { draftId } from '../work/draft.ts'
import { mayTake, type Pupil } from '../work/pupils.ts'
import { typedKey } from '../work/state.ts'
import { batchText } from './recorder.ts'

/** Lets the teacher dictate or paste results of several students. Only first attempts: others are made by hand. */
export function enterSmartly(session: EntranceSession): void {
  const { exam, book, entry, recorder, say } = session
  const { roster, standard } = exam
  const warn = (text: string) => say('bad', text)
  const project = book.project.peek()
  if (!project || project.manual_only) {
    warn('请先选择可按原始成绩登记的中考项目')
    return
  }
  // Asked before the sheet opens and again when its lines are applied, since the screen may change
  // in between. The project must still be the same object, because the unit and the checks handed
  // to the sheet were taken from it.
  const isReady = () =>
    session.mayRecord() &&
    book.project.peek() === project &&
    !entry.asking() &&
    !session.isTiming() &&
    !entry.text.peek()
  if (!isReady()) {
    warn('请先处理原输入、计时或待确认成绩')
    return
  }

  openSmartEntry({
    mobileClass: { name: roster.className, id: roster.classId },
    title: `${roster.className} · ${standard.region_name} ${standard.cohort_year} 届 · ${project.name}`,
    unit: longRunProject(project) ? '分:秒' : project.unit,
    note: '每位学生登记一次，补测和更正请回原记录。',
    warn,
    scope: () =>
      session.mayRecord() &&
      JSON.stringify([draftId(exam), roster.classId, book.now.peek().projectId, exam.fingerprint]),
    roster: () =>
      exam.pupils.all.map((pupil) => ({
        key: pupil.refKey,
        name: pupil.name,
        number: pupil.number,
        detail: textOf(pupil.gender),
        pupil,
        existing: existingOf(pupil, session),
        blocked: blockedFor(pupil, project, session),
      })),
    validate(value): ScoreVerdict & { raw?: number } {
      const checked = checkResult(value, project)
      if ('fault' in checked) return { issue: '超出本项目范围，请核对单位和原始值' }
      return { raw: checked.raw, preview: linePreview(checked.raw, project) }
    },
    // The recorder gets the whole batch before a single line is marked as accepted. A throw on the
    // way therefore leaves every line unaccepted in the sheet.
    apply(lines, accepted, stillHere) {
      if (!stillHere() || !isReady()) throw new Error('项目、电脑或原输入已有变化，请重新核对。')
      const results = lines.map(({ person, raw, value }) => ({
        pupil: person.pupil,
        raw: Number(raw),
        rawText: value,
      }))
      if (!recorder.record(results)) throw new Error('未全部登记，请核对原记录和手机待传状态。')
      for (const line of lines) accepted(line)
      say('warn', batchText(lines.length, project.name))
    },
  })
}

/**
 * The page's own attempts come first: two of them give "2 次登记", and the computer's results are
 * looked up only when there are none.
 */
function existingOf({ refKey, uid }: Pupil, { standing, computer }: EntranceSession): string {
  const count = standing.byPupil.peek().get(refKey)?.length
  if (count) return `${count} 次登记`
  return computer.of(uid).length > 0 ? '电脑成绩' : ''
}

/**
 * The first reason found wins, and an empty text means nothing stands in the way. The sex has to
 * be settled before the typed draft is looked up, because it is part of that draft's key.
 */
function blockedFor(pupil: Pupil, project: EntranceProject, { book }: EntranceSession): string {
  const { uid, certain, sex, refKey } = pupil
  if (!uid || !certain) return '名册待核对'
  if (!sex || !mayTake(pupil, project)) return '请核对项目和性别'
  const typed = entryOf(
    book.now.peek().typed,
    typedKey({ sex, projectId: project.project_id, selected: refKey }),
  )
  return typed ? '尚有手填草稿' : ''
}
