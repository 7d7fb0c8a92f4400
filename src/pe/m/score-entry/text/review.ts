/*
 * Keeps the state of one smart entry dialog in signals and takes its text through sorting, review
 * and handing over. Sorting parses the text into `rows`; `list` then checks them against the
 * roster and derives the visible lines, the accepted scores, the ready count and the status in one
 * go. Confirming checks once more against a fresh roster, passes the accepted scores to the page
 * and puts the original text of the unfinished rows back in the box. After each wait the code asks
 * again whether the dialog is still open.
 */
import { batch, type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { Pinyin } from '../pinyin/pinyin.ts'
import { checkRows, type ScoreTextCheck, type ScoreVerdict } from './check.ts'
import type { AcceptedScore, SmartEntryOptions } from './options.ts'
import { parseScores, type ScoreTextRow, type SmartEntryPerson } from './parse.ts'
import { displayName, rosterMark, visibleRoster } from './roster.ts'

/**
 * With 201 rows `sort` lists none at all, rather than the first 200, and asks for smaller
 * portions.
 */
const MOST_LINES = 200

/** One line of the text as the teacher reviews it. */
export interface ReviewLine {
  row: ScoreTextRow
  hint: string
  /**
   * True only for a line with an issue that is neither done nor skipped.
   */
  warning: boolean
}

/** The state of an open smart entry dialog, and what the teacher can do in it. */
export interface Review {
  readonly text: ReadonlySignal<string>
  readonly status: ReadonlySignal<string>
  readonly roster: ReadonlySignal<readonly SmartEntryPerson[]>
  readonly lines: ReadonlySignal<readonly ReviewLine[]>
  readonly sorting: ReadonlySignal<boolean>
  /** The page is saving: nothing can be changed and the dialog stays. */
  readonly confirming: ReadonlySignal<boolean>
  /** How many students are ready, and whether they can be confirmed now. */
  readonly ready: ReadonlySignal<{ count: number; confirmable: boolean }>
  /** The page still shows what it showed when the dialog was opened. */
  current(): boolean
  write(text: string): void
  /** Makes the lines out of the text. */
  sort(): Promise<void>
  /**
   * `index` is the position in `lines`. One change checks all rows again, because cancelling a row
   * can clear the duplicate issue of another.
   */
  change(index: number, change: Partial<Pick<ScoreTextRow, 'key' | 'raw' | 'skip'>>): void
  confirm(): Promise<void>
}

export interface ReviewDeps {
  pinyin: Pick<Pinyin, 'isReady' | 'load' | 'pinyinVariants'>
  /** What the text box and the status line hold at first. */
  text: string
  status: string
  isOpen(): boolean
  close(): void
}

export function createReview<Person extends SmartEntryPerson, Verdict extends ScoreVerdict>(
  options: SmartEntryOptions<Person, Verdict>,
  { pinyin, isOpen, close, ...start }: ReviewDeps,
): Review {
  const scope = options.scope()
  const text = signal(start.text)
  const status = signal(start.status)
  const roster = signal(visibleRoster(options.roster()))
  const lines = signal<readonly ReviewLine[]>([])
  const sorting = signal(false)
  const confirming = signal(false)
  const ready = signal({ count: 0, confirmable: false })
  // The mark covers key, name, number and detail. A student who has since become blocked or has a
  // score does not change it; checking the rows again in `confirm` deals with that.
  const openedWith = rosterMark(roster.value)
  let rows: readonly ScoreTextRow[] = []
  let selected: AcceptedScore<Person, Verdict>[] = []

  const current = () => isOpen() && options.scope() === scope

  // The box always takes the text, but the page hears of the draft only while it still shows the
  // scope the dialog was opened with.
  function setText(next: string): void {
    text.value = next
    if (current()) options.onDraft?.(next)
  }

  function list(next: readonly ScoreTextRow[]): void {
    rows = next
    const checks = checkRows(rows, roster.value, options.unit, options.validate)
    const issues = checks.filter(({ issue }) => issue).length
    // `index` ties an accepted score to its row, so that `handOver` can mark that row later.
    selected = checks.flatMap((check, index) => (isAccepted(check) ? [{ ...check, index }] : []))
    const count = selected.length
    const names = new Map(roster.value.map((person) => [person.key, displayName(person)]))
    batch(() => {
      lines.value = rows.map((row, index) => lineOf(row, checks[index] ?? {}, names.get(row.key) ?? ''))
      // A single issue holds back the whole list: with four rows ready and one unclear, `count` is
      // 4 and `confirmable` is false.
      ready.value = { count, confirmable: !issues && count > 0 }
      status.value = issues
        ? `${issues} 行待核对，可取消本次不录的行。`
        : `本次 ${count} 人${rows.length > count ? `，其余 ${rows.length - count} 行不重复提交` : ''}。${options.note ?? ''}`
    })
  }

  /** Hands the lines over and marks what the page took; gives the reason when it failed. */
  async function handOver(): Promise<string | undefined> {
    const taken = new Set<number>()
    const leftOut = rows.filter((row) => row.skip && !row.done).map((row) => row.original)
    let failure: string | undefined
    try {
      // The page can report each score as it takes it. If it reports row 0 and then throws, row 0
      // still counts as done and the others stay open.
      await options.apply(selected, ({ index }) => void taken.add(index), current, leftOut.join('\n'))
      // Returning without an error means that all selected scores were taken, reported singly or
      // not.
      for (const { index } of selected) taken.add(index)
    } catch (reason) {
      failure = errorText(reason, '没有完成登记，请核对原记录。')
    }
    rows = rows.map((row, index) => (taken.has(index) ? { ...row, done: true } : row))
    return failure
  }

  return {
    text,
    status,
    roster,
    lines,
    sorting,
    confirming,
    ready,
    current,
    write(next) {
      batch(() => {
        setText(next)
        list([])
        sorting.value = false
        // Set after `list([])`, which writes a status of its own.
        status.value = '整理后逐行核对，确认前不会保存成绩。'
      })
    },
    async sort() {
      if (confirming.value || sorting.value) return
      const source = text.value
      if (!source.trim()) {
        status.value = '请先输入姓名和成绩。'
        return
      }
      sorting.value = true
      status.value = '正在核对本班名单…'
      // Without the table the teacher confirms each name; numbers still match.
      if (!pinyin.isReady()) await pinyin.load().catch(() => undefined)
      // During the wait `write` may have cleared `sorting` or changed the text, or the dialog may
      // have gone. The result would then belong to an older text.
      if (!sorting.value || text.value !== source || !isOpen()) return
      sorting.value = false
      if (!current()) {
        status.value = '班级、项目或账号已变化，请关闭并重新核对。'
        return
      }
      const found = parseScores(source, roster.value, pinyin.isReady() ? pinyin.pinyinVariants : null)
      // `list` comes first because it sets the status, which the special cases below replace.
      list(found.length > MOST_LINES ? [] : found)
      if (!found.length) status.value = '请先输入姓名和成绩。'
      else if (found.length > MOST_LINES) status.value = `一次最多核对 ${MOST_LINES} 行，请分段整理。`
      else if (!pinyin.isReady()) status.value = '本机未载入拼音表，请逐行确认姓名或输入学号。'
    },
    change(index, change) {
      if (!confirming.value) list(rows.map((row, at) => (at === index ? { ...row, ...change } : row)))
    },
    async confirm() {
      if (confirming.value) return
      if (!current()) {
        status.value = '当前资料已变化，请关闭并重新核对。'
        return
      }
      const fresh = visibleRoster(options.roster())
      if (rosterMark(fresh) !== openedWith) {
        status.value = '名单已有变化，请关闭并重新核对。'
        return
      }
      roster.value = fresh
      // Checks the same rows against the fresh roster. If that turns up an issue, the status from
      // `list` tells of it and nothing is handed over.
      list(rows)
      if (!ready.value.confirmable) return

      confirming.value = true
      const failure = await handOver()
      if (!isOpen()) return
      // Must come before `close()`, which the dialog refuses while `confirming` is true.
      confirming.value = false
      // Skipped rows are not done, so they return to the box too: of three rows with two taken and
      // one skipped, the skipped one remains.
      setText(
        rows
          .filter((row) => !row.done)
          .map((row) => row.original)
          .join('\n'),
      )
      if (failure === undefined && (!text.value || options.closeOnSuccess)) {
        close()
        return
      }
      list(rows)
      status.value = failure ?? '已处理所选成绩，其余原文仍在输入框。'
      // `list` may just have allowed confirming again, which must not hold once the page shows
      // another scope.
      if (!current()) ready.value = { ...ready.value, confirmable: false }
    },
  }
}

function isAccepted<Person extends SmartEntryPerson, Verdict extends ScoreVerdict>(
  check: ScoreTextCheck<Person, Verdict>,
): check is ScoreTextCheck<Person, Verdict> & { person: Person; value: string } {
  return !check.issue && check.person !== undefined && check.value !== undefined
}

function lineOf(
  row: ScoreTextRow,
  { issue, preview }: { issue?: string | undefined; preview?: string | undefined },
  name: string,
): ReviewLine {
  if (row.done) return { row, hint: '已交给原登记页', warning: false }
  if (row.skip) return { row, hint: '本次不录', warning: false }
  // `||` also passes over an empty issue or preview.
  const word = issue || preview || '已核对格式'
  // A long name is cut off in the list of students, so it is repeated here.
  return { row, hint: name.length > 10 ? `${name} · ${word}` : word, warning: !!issue }
}
