/*
 * Keeps the state of the phone's exams and carries out what the teacher does with them: reading a
 * score file, building an exam, changing rules or single results, deleting. Edits take one path:
 * the teacher is verified, the store is changed in one step, and its `shown` signal then gives the
 * screen the new batch. How an action went stands in `notice`; a failed verification sets
 * `failure`, which nothing here clears. Transfers share the store, the shown batch and the flag
 * for a running verification, so they do not start in the middle of one.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { LocalFinalBatch } from '../../../../final/local-batch/batch.ts'
import type { BatchContent, BatchOptions } from '../../../../final/local-batch/build.ts'
import { PE_M_FINAL_IMPORT } from '../../../../final/published/import.ts'
import type { FinalFilePreview, FinalFileProject } from '../../../../final/score-file/preview.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ClassRoster } from '../../../recording/class/roster.ts'
import type { Message, Tone } from '../../../recording/messages.ts'
import { confirms } from '../words.ts'
import { failureText, readScoreFile } from './files.ts'
import { createFolds, type Folds } from './folds.ts'
import { collectLocalScheme, collectLocalSettings, type Filled, manualProjectNames } from './forms.ts'
import { rosterContent } from './roster-content.ts'
import { type BatchStore, newLocalId, openBatchStore, withoutTransfer } from './store.ts'
import { createTransfers, type Transfers } from './transfers.ts'

/** A score file as it was read, before it becomes an exam. */
export interface ReadFile {
  preview: FinalFilePreview
  name: string
  /** Each name once, as its first column has it. */
  projects: readonly FinalFileProject[]
}

/** The exams that exist only on the phone. Nothing here changes data on the computer. */
export interface Workspace {
  readonly folds: Folds
  readonly store: Pick<BatchStore, 'shown' | 'load'>
  readonly roster: ClassRoster | undefined
  /** The class is the phone's own. */
  readonly isLocal: boolean
  readonly batch: ReadonlySignal<LocalFinalBatch | undefined>
  readonly file: ReadonlySignal<ReadFile | undefined>
  /** How the last thing went that the teacher did. */
  readonly notice: ReadonlySignal<Message | undefined>
  /** Why nothing may be done here until the page is opened again. */
  readonly failure: ReadonlySignal<string>
  readonly transfers: Transfers
  today(): string
  select(id: string): void
  readFile(file: File): Promise<void>
  buildFromFile(form: Filled): Promise<void>
  buildFromRoster(form: Filled): Promise<void>
  saveRules(form: Filled): Promise<void>
  correct(rowId: string, project: string, value: string): Promise<void>
  remove(): Promise<void>
}

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'random'>
  hub: MHub
  className: string
  roster?: ClassRoster | undefined
  isLocal?: boolean
}

export const BATCH_CARD = 'local-final-batch'

const { buildLocalBatch, calculateLocalBatch, updateLocalCell, updateLocalScheme, updateLocalSettings } =
  PE_M_FINAL_IMPORT

export function createWorkspace({ env, hub, className, roster, isLocal = false }: Deps): Workspace {
  const store = openBatchStore(env, hub)
  const folds = createFolds()
  const selected = signal('')
  const file = signal<ReadFile | undefined>(undefined)
  const notice = signal<Message | undefined>(undefined)
  const failure = signal('')
  // Until something is selected the last batch is shown, and again once the selected one is
  // deleted: of A, B and C that is C. A store that is not loaded or cannot be read counts as
  // empty, which gives undefined.
  const batch = computed(() => {
    const batches = typeof store.shown.value === 'object' ? store.shown.value.batches : []
    return batches.find(({ id }) => id === selected.value) ?? batches.at(-1)
  })
  const say = (tone: Tone | undefined, text: string) => {
    notice.value = { tone, text }
  }
  let isWriting = false
  let reading: File | undefined

  /** The only way of an edit into the store: the teacher is confirmed first, and must still see what was tapped. */
  async function verifiedWrite(label: string, write: () => string): Promise<void> {
    // A second tap during the verification is dropped without a message.
    if (isWriting) return
    isWriting = true
    // What the teacher saw when tapping. The file is compared as an object, so reading the same
    // file again counts as a change.
    const [shownId, shownFile] = [batch.peek()?.id, file.peek()]
    try {
      await hub.verifyNativeAccount(true)
      if (batch.peek()?.id !== shownId || file.peek() !== shownFile) {
        throw new Error('手机里的考试页面已变化，请重新核对后操作')
      }
      store.checkScope()
    } catch (error) {
      failure.value = `教师账号、学校或页面选择未能重新核对：${failureText(error)}。请重新打开期末成绩。`
      return
    } finally {
      isWriting = false
    }
    // Nothing is awaited from here on, so no other action on this page comes between the checks
    // and the write. An error here only shows a message and does not set `failure`.
    try {
      say('ok', write())
    } catch (error) {
      say('bad', `${label}：${failureText(error)}`)
    }
  }

  function build(form: Filled, content: () => BatchContent, more: Partial<BatchOptions> = {}): void {
    // An unticked box is missing from the form data, and `text` then gives an empty string.
    if (!form.text('checked')) throw new Error('请先勾选核对确认')
    const [name, date] = [form.text('name').trim(), form.text('date')]
    const id = newLocalId(env)
    store.update((stored) => {
      // Compared with what is stored now, inside the update. Only name and date together make a
      // duplicate, so the same name on another day passes.
      if (stored.batches.some((other) => other.name === name && other.date === date)) {
        throw new Error('手机已有同名同日期的考试，请换一个考试名以免混淆')
      }
      const createdAt = new Date(env.clock.now()).toISOString()
      // `content` is called inside the update, so an error in making the content or its figures
      // leaves the store as it was.
      const built = computable(buildLocalBatch(content(), { ...more, id, name, date, createdAt }))
      return { ...stored, batches: [...stored.batches, built] }
    })
    // Comes after the update, so an error above keeps the earlier selection.
    selected.value = id
    folds.set('manual', false)
    folds.reveal('batches', BATCH_CARD)
  }

  function changeBatch(change: (stored: LocalFinalBatch) => LocalFinalBatch): void {
    const id = batch.peek()?.id ?? ''
    store.update((stored) => {
      // Another tab may have deleted it since it was drawn.
      if (!stored.batches.some((one) => one.id === id)) throw new Error('考试已变化')
      const batches = stored.batches.map((one) => (one.id === id ? computable(change(one)) : one))
      return withoutTransfer({ ...stored, batches }, id)
    })
  }

  return {
    folds,
    store,
    roster,
    isLocal,
    batch,
    file,
    notice,
    failure,
    transfers: createTransfers({ clock: env.clock, hub, store, batch, isWriting: () => isWriting, say }),
    today: hub.localDate,
    select(id) {
      selected.value = id
    },
    async readFile(chosen) {
      reading = chosen
      say(undefined, '正在手机里读取文件…')
      try {
        const preview = await readScoreFile(chosen, { className, localOnly: true })
        store.checkScope()
        // A file chosen later has taken over; a slow earlier read must not replace it.
        if (reading !== chosen) return
        // With columns `a`, `b`, `a` the third finds its name first at 0, not at 2, and is left
        // out.
        const isFirst = ({ name }: FinalFileProject, at: number) =>
          preview.projects.findIndex((column) => column.name === name) === at
        file.value = { preview, name: chosen.name, projects: preview.projects.filter(isFirst) }
        say(undefined, '文件只在手机里读取；请核对后建批。')
      } catch (error) {
        if (reading !== chosen) return
        // The file read before goes too, so that no exam is built from it in place of the one that
        // failed.
        file.value = undefined
        say('bad', `文件读取失败：${failureText(error)}`)
      }
    },
    buildFromFile: (form) =>
      verifiedWrite('未建立考试', () => {
        const read = file.peek()
        if (!read) throw new Error('文件还有格式错误，请先核对')
        const rules = {
          settings: collectLocalSettings(form, read.projects),
          scheme: collectLocalScheme(form),
        }
        build(form, () => read.preview, { ...rules, fileName: read.name })
        // Reached only once the exam is stored; after an error the file stays, and the teacher can
        // try again.
        file.value = undefined
        return '已在手机新建考试；未提交电脑。'
      }),
    buildFromRoster: (form) =>
      verifiedWrite('未建立考试', () => {
        const projects = manualProjectNames(form)
        build(form, () => rosterContent(roster, isLocal ? hub.localRoster() : undefined, projects))
        return '已在手机新建空白考试，请在下方逐人录入；电脑数据未变化。'
      }),
    saveRules: (form) =>
      verifiedWrite('规则未保存', () => {
        changeBatch((stored) => {
          const settings = collectLocalSettings(form, stored.projects)
          // A batch without a scheme gets new settings only; no scheme is added to it.
          return stored.scheme
            ? updateLocalScheme(stored, collectLocalScheme(form), settings)
            : updateLocalSettings(stored, settings)
        })
        return '手机里规则已更新，统计已重算；电脑数据未变化。'
      }),
    correct: (rowId, project, value) =>
      verifiedWrite('成绩未保存', () => {
        changeBatch((stored) => updateLocalCell(stored, rowId, project, value))
        return '单项成绩已在手机里更正；电脑数据未变化。'
      }),
    async remove() {
      // Noted before the question, so the answer applies to the exam that was shown then.
      const id = batch.peek()?.id ?? ''
      if (!(await confirms(hub, '删除这个仅在手机里保存的期末考试？删除后无法从手机里恢复。', '删除'))) return
      await verifiedWrite('删除失败', () => {
        // A batch that is already gone passes quietly here, unlike in `changeBatch`. The record of
        // its transfer goes with it.
        store.update((stored) =>
          withoutTransfer({ ...stored, batches: stored.batches.filter((one) => one.id !== id) }, id),
        )
        return '手机里考试已删除。'
      })
    },
  }
}

/** A batch is stored only when its figures can be made. */
function computable(batch: LocalFinalBatch): LocalFinalBatch {
  // The figures themselves are dropped; the call is there for its error, which ends the store's
  // update before anything is written.
  calculateLocalBatch(batch)
  return batch
}
