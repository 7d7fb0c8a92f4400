import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { LocalRosterEntry } from '../../hub/records.ts'
import type { Message } from '../../recording/messages.ts'
import { PE_M_ROSTER_IMPORT } from './rules/roster-import.ts'
import type { RosterImportRow } from './rules/rows.ts'
import { cellsOf } from './rules/typed-list.ts'
import { type RosterStore, saveFailure } from './store.ts'

/** The two fields in which a class is typed, and the saved class that they were loaded from. */
export interface Editor {
  readonly className: Signal<string>
  readonly text: Signal<string>
  readonly status: ReadonlySignal<Message | undefined>
  /** False when the teacher would rather keep what is typed. */
  load(className: string): Promise<boolean>
  save(): Promise<void>
  /** Whether the fields show this class exactly as it is stored, and as it was when it was loaded. */
  showsSaved(className: string): boolean
  clear(): void
}

interface Deps {
  store: RosterStore
  ask(question: string): Promise<boolean>
}

const CHANGED = '这份班级名单已变化，请重新点班级名称加载最新名单后再编辑'
const MOST_ISSUES = 3

export function createEditor({ store, ask }: Deps): Editor {
  const className = signal('')
  const text = signal('')
  const status = signal<Message | undefined>(undefined)
  let editing: { className: string; snapshot: string } | undefined
  let saving = false
  // "Saved" stops being true with the next key.
  for (const field of [className, text]) {
    field.subscribe(() => {
      if (status.peek()?.tone === 'ok') status.value = undefined
    })
  }

  const snapshotOf = (name: string) => JSON.stringify(store.rowsOf(name))
  const beginEditing = (name: string) => {
    editing = { className: name, snapshot: snapshotOf(name) }
  }
  const isAsLoaded = (name: string) => editing?.className === name && editing.snapshot === snapshotOf(name)
  const shows = (name: string) =>
    className.peek().trim() === name && text.peek() === savedText(store.rowsOf(name))

  /** The typed rows; throws with what keeps them from being saved. */
  function typedRows(name: string): RosterImportRow[] {
    if (!name || !text.peek().trim()) throw new Error('请填写班级名称和名单。')
    const stored = store.rowsOf(name)
    const knownGrades = stored.flatMap(({ grade }) => grade ?? [])
    const { ok, rows, issues } = PE_M_ROSTER_IMPORT.parseManual(text.peek(), name, knownGrades)
    if (!ok) throw new Error(issues.slice(0, MOST_ISSUES).join('；'))
    if (stored.length > 0 && !isAsLoaded(name)) throw new Error(`${CHANGED}。`)
    if (rows.some((row) => !row.number && stored.some((old) => old.number && old.name === row.name))) {
      throw new Error('已有学生带学号，请保留原行的学号再保存，避免成绩关联错人。')
    }
    return rows
  }

  async function keep(name: string, rows: RosterImportRow[]): Promise<Message | undefined> {
    const [scope, snapshot] = [store.scope(), snapshotOf(name)]
    const question = `更新「${name}」本机名单？已登记的历史保留原学生编号，不会自动改挂。`
    if (store.rowsOf(name).length > 0 && !(await ask(question))) return undefined
    try {
      await store.confirmTeacher()
      if (store.scope() !== scope) throw new Error('账号或电脑连接已切换，请重新打开本机名单')
      if (snapshotOf(name) !== snapshot) throw new Error(CHANGED)
      store.save(rows)
      beginEditing(name)
      return { tone: 'ok', text: '已保存到本机。' }
    } catch (error) {
      return { tone: 'bad', text: saveFailure(error) }
    }
  }

  return {
    className,
    text,
    status,
    showsSaved: (name) => isAsLoaded(name) && shows(name),
    async load(name) {
      const unsaved = (className.peek() || text.peek()) && !(editing && shows(editing.className))
      if (unsaved && !(await ask('当前输入尚未保存。加载已存班级会替换输入，确定继续？'))) return false
      beginEditing(name)
      className.value = name
      text.value = savedText(store.rowsOf(name))
      status.value = undefined
      return true
    },
    async save() {
      if (saving) return
      saving = true
      status.value = undefined
      try {
        const name = className.peek().trim()
        status.value = await keep(name, typedRows(name))
      } catch (error) {
        status.value = { tone: 'bad', text: errorText(error) }
      } finally {
        saving = false
      }
    },
    clear() {
      editing = undefined
      className.value = ''
      text.value = ''
      status.value = undefined
    },
  }
}

/** Saved rows as a typed list that reads back to the same fields. */
export function savedText(rows: readonly LocalRosterEntry[]): string {
  return rows.map(savedLine).join('\n')
}

function savedLine({ number = '', name, gender = '', grade = '' }: LocalRosterEntry): string {
  if (gender || grade) return [number, name, gender, grade].join('\t')
  // A tab also keeps a name whole that would be split by itself.
  return number || cellsOf(name).length > 1 ? `${number}\t${name}` : name
}
