import { signal } from '@preact/signals'
import { listOf, textOf } from '../../../../kit/plain-data.ts'
import { localDate } from '../../../../kit/time/local-date.ts'
import type { HubConfig } from '../../hub/records.ts'
import { openSentForm, type SentFormDeps, type SentFormTexts } from '../../recording/forms/sent-form.ts'
import { unpairedNames } from '../../recording/forms/unpaired-draft.ts'
import {
  hasText,
  isComplete,
  KINDS,
  type NoteClass,
  type NoteKind,
  noteMessage,
  readValues,
} from './kinds.ts'

const TEXTS: SentFormTexts = {
  subject: '班级记录',
  keptWhileQueued: '本机草稿仍保留。',
  kept: '手机草稿仍保留。',
  taken: '电脑收件箱已收到，班级日常原账尚待核实；本机草稿仍保留。',
  sentEarlier: '此记录已有提交编号，内容仍保存在本机。请查询电脑回执，再到电脑班级日常核对。',
  notSent: '没保存成功：',
  received: '电脑收件箱已收到，班级日常原账尚待核实。手机草稿仍保留。',
  committed: '电脑班级日常原账已保存并读回，请到电脑页核对内容。',
  whereToLook: '请到电脑班级日常核对',
}

export type NoteSession = ReturnType<typeof createSession>

export function createSession(deps: SentFormDeps) {
  const { env, hub, life } = deps
  const query = env.page.address().searchParams
  const place = classOf(life.config, query)
  const idOf = (cls: string, { key }: NoteKind) => `note:${cls || 'all'}:${key}`
  const ownNames = place.classId && !place.className ? [] : unpairedNames(hub, life.config, place.className)
  const open = (kind: NoteKind) =>
    openSentForm(deps, {
      type: 'class_note',
      id: idOf(place.classId || place.className, kind),
      unpairedIds: ownNames.map((name) => idOf(name, kind)),
      classlessId: idOf('', kind),
      read: (draft) => ({ values: readValues(kind, draft, place, localDate(env.clock)) }),
      isBegun: ({ values }) => hasText(kind, values),
      payload: ({ values }, day) => noteMessage(kind, values, place, day),
      texts: TEXTS,
    })
  // All four at once: a send that was broken off goes on, whichever tab the teacher comes for.
  const forms = new Map(KINDS.map((kind) => [kind, open(kind)]))
  const tabOf = (kind: NoteKind) => {
    const known = forms.get(kind)
    const form = known && known.phase.peek() !== 'committed' ? known : open(kind)
    forms.set(kind, form)
    return { kind, form }
  }
  const tab = signal(tabOf(KINDS.find(({ key }) => key === query.get('kind')) ?? KINDS[0]))

  return {
    place,
    tab,
    choose(kind: NoteKind) {
      if (tab.peek().form.phase.peek() !== 'sending') tab.value = tabOf(kind)
    },
    type(id: string, value: string) {
      const { form } = tab.peek()
      form.type({ values: { ...form.fields.peek().values, [id]: value } })
    },
    send() {
      const { kind, form } = tab.peek()
      if (isComplete(kind, form.fields.peek().values)) form.send()
      else form.say('bad', kind.missing)
    },
  }
}

function classOf(config: HubConfig, query: URLSearchParams): NoteClass {
  const [classId, className] = [query.get('cid') ?? '', query.get('c') ?? '']
  const students = listOf(config.students)
    .filter((row) => (classId ? textOf(row.classId) === classId : className && row.className === className))
    .map((row) => ({
      uid: textOf(row.student_uid || row.id),
      name: textOf(row.name),
      label: [textOf(row.student_number), textOf(row.name)].filter(Boolean).join(' '),
    }))
  return { classId, className, students }
}
