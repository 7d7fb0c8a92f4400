/*
 * Carries stopwatch laps through the book's sheet to saved results. A lap enters the sheet as it
 * is timed, the roster adapter lets it be bound to a student and edited, and handing in turns the
 * bound laps into score rows. The sheet is the one store for laps and run group, so what is drawn
 * derives from it, and a change is written as a whole new sheet.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import { isTimeUnit } from '../../../../final/scoring/units.ts'
import type { Say } from '../../../recording/messages.ts'
import type { TimedHeat } from '../../../score-page/heat/card.tsx'
import { heatRoster, isLowScore, lapsLeftText } from '../../../score-page/heat/roster.ts'
import type { RunRosterAdapter, RunRosterStudent } from '../../../timing/run-roster/adapter.ts'
import { lapSeconds, type Round, withLap } from '../../../timing/run-roster/round.ts'
import type { Entry } from '../entry/entry.ts'
import { previewScore, readResult } from '../entry/results.ts'
import { NOT_KEPT } from '../words.ts'
import { type Book, TASK_CHANGED } from '../work/book.ts'
import { type ExamItem, isGraded } from '../work/exams.ts'
import type { Pupil } from '../work/pupils.ts'
import { scoreRow, type TermEndScoreRow } from '../work/sheet.ts'
import type { Standing } from '../work/standings.ts'

/** Times on their way from the stopwatch to the runners. */
export interface Heat extends TimedHeat {
  readonly laps: ReadonlySignal<Round>
  /** How the sheet lends its round to the run roster. */
  roster(): RunRosterAdapter
  /** Makes the laps that have their student into results; the others stay. True when some have gone. */
  submitRun(): boolean
}

interface Deps {
  book: Book
  /** In the computer's order. */
  pupils: readonly Pupil[]
  standings: ReadonlySignal<ReadonlyMap<string, Standing>>
  entry: Pick<Entry, 'saveRows'>
  mayRecord(): boolean
  /** The page's own timing is open. */
  isTiming(): boolean
  say: Say
}

export const isTimed = (item: ExamItem): boolean => isTimeUnit(item.unit) && !isGraded(item)

/** A lap as it is shown, and as the result that it becomes. */
export function runText(seconds: number, unit: string): string {
  if (unit !== 'minsec') return seconds.toFixed(2)
  // Rounds before splitting, so 59.999 seconds are 6000 hundredths and read 1:00.00, not 0:60.00.
  // For 65.5 seconds, 6550 gives 1 minute and 5.50, padded to 1:05.50.
  const hundredths = Math.round(seconds * 100)
  return `${Math.floor(hundredths / 6000)}:${((hundredths % 6000) / 100).toFixed(2).padStart(5, '0')}`
}

export function createHeat({ book, pupils, standings, entry, mayRecord, isTiming, say }: Deps): Heat {
  const laps = computed(() => book.sheet.value.laps)
  const group = computed(() => book.sheet.value.runGroup)
  const edits = heatRoster({
    round: () => laps.value,
    // Spreads the current sheet, so an edit of the laps leaves its other fields alone; while
    // recording is not allowed, the edit is turned down before it reaches the book.
    keep: (next, notKept) => mayRecord() && book.change({ ...book.sheet.peek(), laps: next }, notKept),
    text: (seconds) => runText(seconds, book.item.value.unit),
    read: (typed) => readResult(book.item.peek(), typed),
    mayClear: () => !isTiming(),
    group: () => group.value,
    keepGroup: (runGroup, notKept) => mayRecord() && book.change({ ...book.sheet.peek(), runGroup }, notKept),
  })

  function runner({ key, number, name, certain }: Pupil): RunRosterStudent {
    const standing = standings.value.get(key)
    const done = standing?.row ? `已录 ${standing.row.raw}` : standing ? '电脑已有成绩' : ''
    return { key, number, name, done, off: certain ? '' : '名册待核对' }
  }

  function score(at: number, key: string) {
    const [item, lap, pupil] = [book.item.value, laps.value[at], pupils.find((one) => one.key === key)]
    // Undefined when the lap or the student is missing; the strict comparison below lets a score
    // of 0 points still be shown.
    const points = lap && pupil && previewScore(item, pupil.sex, lap.seconds)
    if (points === undefined) return undefined
    return { text: `${points}分`, low: isLowScore(points, item.rules.maxScore ?? 0) }
  }

  return {
    laps,
    roster: () => ({
      ...edits,
      students: () => pupils.map(runner),
      score,
      unit: book.item.value.unit === 'minsec' ? '分.秒' : '秒',
    }),
    refusesStart() {
      const left = laps.peek().length
      if (left > 0) return lapsLeftText(left)
      if (book.opened.peek().outdated) return TASK_CHANGED
      // Gives the book its own sheet back as a trial: if this is not kept, the start is refused
      // before anybody has run.
      return mayRecord() && book.change(book.sheet.peek(), NOT_KEPT) ? '' : NOT_KEPT
    },
    lap(ms) {
      // Does not ask `mayRecord`, unlike the edits and the hand-in: a race already under way still
      // gets its laps.
      const next = { ...book.sheet.peek(), laps: withLap(laps.peek(), lapSeconds(ms)) }
      book.add(next, '本次计次没存到手机，已留在本页，请勿关闭页面')
    },
    submitRun() {
      if (!mayRecord()) return false
      const [sheet, item] = [book.sheet.peek(), book.item.peek()]
      const rows: TermEndScoreRow[] = []
      for (const [at, { key, seconds }] of sheet.laps.entries()) {
        if (!key) continue
        // Only a student matched with certainty may get a result. One bound lap that fails here
        // ends the whole hand-in before anything is saved.
        const pupil = pupils.find((one) => one.certain && one.key === key)
        // The rounded text is what gets saved, so this text, not the raw seconds, must be readable
        // as a result.
        const text = runText(seconds, item.unit)
        if (!pupil || readResult(item, text) === undefined) {
          say('bad', `第 ${at + 1} 名的学生或成绩对不上，请核对后再提交`)
          return false
        }
        rows.push(scoreRow(pupil, text))
      }
      // One step: a lap is either still a lap or already a result, whatever happens to the phone.
      return rows.length > 0 && entry.saveRows(rows, { ...sheet, laps: sheet.laps.filter(({ key }) => !key) })
    },
  }
}
