import { type Fields, fieldsOf, isMap, textOf } from '../../../../kit/plain-data.ts'
import { validatePerf, validateSantiao, validateTeam } from './validation.ts'

export const KINDS = ['team', 'perf', 'santiao'] as const

export type Kind = (typeof KINDS)[number]

/** A fixture, an entry or a row, as the computer published it. */
export interface MeetObject {
  kind: Kind
  task: Fields
  /** The computer's present values. */
  expected: Fields
  /** Empty when it may be entered. */
  error: string
  /** Finds it again in a fresh configuration. */
  taskKey: string
  /** Names its submission on the phone. */
  markerId: string
  revision: unknown
  label: string
  /** The competition or meet, and what of it. */
  title: string
  detail: string
}

export interface MeetList {
  objects: MeetObject[]
  /** Why there is nothing to show; else empty. */
  error: string
}

const FORMS = {
  team: { list: 'teamScores', ids: ['league_id', 'fixture_id'], validate: validateTeam },
  perf: { list: 'perfResults', ids: ['meet_id', 'entry_id', 'event_key'], validate: validatePerf },
  santiao: { list: 'santiaoResults', ids: ['meet_id', 'kind', 'row_id'], validate: validateSantiao },
}

/** The objects of one kind, those that cannot be entered too. */
export function normalize(config: Fields, kind: Kind, live = true): MeetList {
  const entries = fieldsOf(config['meetTasks'])[FORMS[kind].list]
  if (!Array.isArray(entries)) return { objects: [], error: whyNoList(config, kind, live) }
  const objects = entries.map((entry, index) => readObject(kind, entry, index))
  const counts = new Map<string, number>()
  for (const { taskKey } of objects) counts.set(taskKey, (counts.get(taskKey) ?? 0) + 1)
  for (const object of objects) {
    if (counts.get(object.taskKey) !== 1) object.error ||= '稳定身份冲突：电脑下发了重复对象'
  }
  return { objects, error: objects.length > 0 ? '' : '电脑当前没有可登记的赛事对象' }
}

/** The one object of the list with the same task key; nothing when there is none, or more. */
export function findFresh({ objects }: MeetList, { taskKey }: MeetObject): MeetObject | undefined {
  const [found, twin] = objects.filter((one) => one.taskKey === taskKey)
  return twin ? undefined : found
}

/** How it stands in the list to choose from. */
export function optionOf({ kind, task, label, error }: MeetObject): string {
  const when = kind === 'team' ? [task['stage'], task['date']].map(textOf).filter(Boolean) : []
  return [label, ...when].join(' · ') + (error ? '（不可提交）' : '')
}

function whyNoList(config: Fields, kind: Kind, live: boolean): string {
  if (config['meetTasks']) return `电脑尚未下发 ${FORMS[kind].list} 赛事任务，不能提交`
  // The phone's copy of the configuration never holds meets: it says nothing of the computer's version.
  return config['__local'] || !live
    ? '赛事现场登记要先连上电脑：在电脑上编排好赛事，会自动出现在这里'
    : '当前连接的电脑端尚不支持赛事现场登记，请升级澜跃电脑客户端后重新配对'
}

function readObject(kind: Kind, entry: unknown, index: number): MeetObject {
  const task = fieldsOf(entry)
  const expected = fieldsOf(task['expected'])
  const ids = FORMS[kind].ids.map((name) => textOf(task[name]))
  const revision = expected[kind === 'team' ? 'score_revision' : 'revision']
  const place = `第 ${index + 1} 项`
  const words = isMap(entry) ? wordsFor(kind, task, expected) : { label: place, title: place, detail: '' }
  return {
    kind,
    task,
    expected,
    error: FORMS[kind].validate(task),
    taskKey: ids.join(':'),
    markerId: `meet:${JSON.stringify([kind, ...ids])}`,
    revision,
    ...words,
  }
}

function wordsFor(kind: Kind, task: Fields, expected: Fields) {
  const own = (name: string) => textOf(task[name])
  const old = (name: string) => textOf(expected[name])
  if (kind === 'team') {
    const sides = `${old('home')} vs ${old('away')}`
    return {
      label: `${own('leagueName')} · ${sides}`,
      title: own('leagueName'),
      detail: `当前场次：${own('stage')} · ${own('date')}；参赛双方：${sides}`,
    }
  }
  const item = own(kind === 'perf' ? 'eventName' : 'itemName')
  const isClass = kind === 'santiao' && task['kind'] === 'team'
  const who = `${old('cls')} ${isClass ? '集体' : old('name')}`
  return {
    label: `${own('meetName')} · ${item} · ${who}`,
    title: own('meetName'),
    detail: `当前项目：${item}；${isClass ? `当前班级：${old('cls')}（集体）` : `当前选手：${who}`}`,
  }
}
