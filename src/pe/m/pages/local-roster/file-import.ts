/*
 * Turns a chosen roster file into a preview and saves it only after the teacher agrees. `open`
 * notes the scope, `read` produces a proposal bound to that scope and to the stored roster, and
 * `save` tests both again before writing. The signal `shown` carries progress, errors and
 * proposals alike, so a new message also withdraws the proposal that could have been saved. After
 * a successful save the file is forgotten.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { FileReaders } from '../../../standard-file/collaborators.ts'
import type { LocalRosterEntry } from '../../hub/records.ts'
import type { Message } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { RosterFile } from './rules/file-limits.ts'
import { PE_M_ROSTER_IMPORT } from './rules/roster-import.ts'
import { type RosterReview, reviewOf } from './rules/rows.ts'
import { type RosterStore, saveFailure } from './store.ts'

/** What saving a file would do to the stored roster. */
export interface Preview extends RosterReview {
  notes: string[]
  removed: LocalRosterEntry[]
}

/** A preview with the form scope and the roster that it was made for. */
interface Proposal {
  preview: Preview
  scope: string
  /**
   * The whole stored roster as JSON, so any difference in it makes the proposal outdated.
   */
  previous: string
}

interface Chosen {
  file: RosterFile
  /** For rows that name none. */
  className: string
}

export interface FileImport {
  readonly fileName: ReadonlySignal<string>
  /** A preview, or the message that stands in its place. */
  readonly shown: ReadonlySignal<Proposal | Message | undefined>
  /** The chooser is about to open. */
  open(): void
  read(file: RosterFile): Promise<void>
  /** The class for rows that name none may be another one now: then the file is proposed anew. */
  followClass(): Promise<void>
  save(): Promise<void>
}

interface Deps {
  store: RosterStore
  life: Pick<PageLife, 'wait'>
  /** For rows that name no class. */
  fallbackClass(): string
  readersFor(fileName: string): Promise<FileReaders>
  ask(question: string): Promise<boolean>
}

const OTHER_SCOPE = '账号或电脑连接已切换，请重新选择文件'

export function createFileImport({ store, life, fallbackClass, readersFor, ask }: Deps): FileImport {
  const fileName = signal('')
  const shown = signal<Proposal | Message | undefined>(undefined)
  let pickerScope = store.scope()
  // Number of the newest read. If file 1 finishes after file 2 was chosen, its messages and its
  // result are dropped.
  let latest = 0
  /** Until its students are saved. */
  let chosen: Chosen | undefined

  async function propose(
    { file, className }: Chosen,
    say: (message: Message) => void,
  ): Promise<Proposal | Message> {
    // Copied before the first wait, because `open` may replace `pickerScope` while this run is
    // still going.
    const scope = pickerScope
    const refusal: Message = { tone: 'bad', text: OTHER_SCOPE }
    say({ text: '正在确认教师账号…' })
    await store.confirmTeacher()
    if (!scope || store.scope() !== scope) return refusal
    say({ text: '正在本机读取并核对名单…' })
    const readers = await life.wait(readersFor(file.name))
    const review = await life.wait(PE_M_ROSTER_IMPORT.readFile(file, readers, className))
    // Reading took time, so the scope is compared again before the stored roster is taken as the
    // basis of the preview.
    if (store.scope() !== scope) return refusal
    const previous = store.all()
    return { preview: previewOf(review, previous), scope, previous: JSON.stringify(previous) }
  }

  function objectionTo({ scope, previous }: Proposal): string | undefined {
    if (store.scope() !== scope) return OTHER_SCOPE
    return JSON.stringify(store.all()) === previous
      ? undefined
      : '本机名单已变化，请重新选择文件并核对移除人数'
  }

  async function keep(proposal: Proposal): Promise<Message> {
    try {
      await store.confirmTeacher()
      // The question and the account check both let time pass, so the test made in `save` is
      // repeated directly before writing, with no wait in between.
      const objection = objectionTo(proposal)
      if (objection) throw new Error(objection)
      store.save(proposal.preview.rows)
      // With nothing chosen, a later change of the class name does not propose the saved file
      // again.
      chosen = undefined
      return { tone: 'ok', text: '名单已保存到本机。以前的成绩记录不会自动改挂，请核对后再继续登记。' }
    } catch (error) {
      return { tone: 'bad', text: saveFailure(error) }
    }
  }

  async function read(file: RosterFile): Promise<void> {
    const mine = ++latest
    const show = (next: Proposal | Message) => {
      if (mine === latest) shown.value = next
    }
    chosen = { file, className: fallbackClass() }
    fileName.value = file.name
    try {
      show(await propose(chosen, show))
    } catch (error) {
      show({ tone: 'bad', text: `文件读取失败：${errorText(error, '请核对文件格式')}` })
    }
  }

  return {
    fileName,
    shown,
    open() {
      // Taken before the chooser opens, so an account switched while it is open leads to a refusal
      // and not to a preview for the wrong scope.
      pickerScope = store.scope()
    },
    read,
    async followClass() {
      // Does not call `open`, so the file stays tied to the scope in which it was picked.
      if (chosen && chosen.className !== fallbackClass()) await read(chosen.file)
    },
    async save() {
      const proposal = shown.peek()
      // Progress texts and errors have no `preview`, and a preview with issues is not `ok`;
      // neither can be saved.
      if (!proposal || !('preview' in proposal) || !proposal.preview.ok) return
      const objection = objectionTo(proposal)
      if (objection) shown.value = { tone: 'bad', text: objection }
      else if (await ask(questionOn(proposal.preview))) shown.value = await keep(proposal)
    },
  }
}

/**
 * Works out the effect of saving without storing anything. A review that already failed passes
 * through with nothing to remove.
 */
function previewOf(review: RosterReview, previous: readonly LocalRosterEntry[]): Preview {
  if (!review.ok) return { ...review, notes: [], removed: [] }
  try {
    const { rows, notes } = PE_M_ROSTER_IMPORT.alignClasses(previous, review.rows)
    // A trial merge shows which stored ids would survive: if a, b and c are stored and the result
    // holds a, c and `preview`, then b is listed as removed.
    const staying = new Set(PE_M_ROSTER_IMPORT.merge(previous, rows, () => 'preview').map(({ uid }) => uid))
    return { ...reviewOf(rows, []), notes, removed: previous.filter(({ uid }) => !staying.has(uid)) }
  } catch (error) {
    // A failure in aligning or merging becomes an issue in the preview, so the teacher sees it
    // beside the rows that were read.
    return { ...reviewOf(review.rows, [errorText(error)]), notes: [], removed: [] }
  }
}

function questionOn({ removed, notes }: Preview): string {
  const renamed = notes.length > 0 ? '文件班名会沿用本机原班名。' : ''
  return `确认替换所列班级的本机名单？将从当前名单移除 ${removed.length} 人；既有成绩保留原学生编号。${renamed}`
}
